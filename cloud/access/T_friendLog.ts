import { owner, policy } from './rules/policy.ts'

/** Messages come into a log by sending and receiving. Its owner reads and deletes them, and changes none. */
export default policy({ read: owner, remove: owner })
