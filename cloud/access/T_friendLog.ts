import { owner, policy } from './rules/policy.ts'

/** What was said stands as it was said: items come by sending and receiving, and can only be deleted. */
export default policy({ read: owner, remove: owner })
