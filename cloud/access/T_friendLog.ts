import { owner, policy } from './rules/policy.ts'

/** A user reads and deletes the messages in his log, and changes none: the server adds what he sends and gets. */
export default policy({ read: owner, remove: owner })
