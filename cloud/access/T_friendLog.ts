import { removeItems } from '#cloud/chat/friends.ts'
import { owner, policy } from './rules/policy.ts'

/** What was said stands as it was said: items are added by sending and receiving, and can only be deleted. */
export default policy({ read: owner, remove: owner, writes: { ShanChu: removeItems } })
