/*
 * Hands the deletion of these records to `unlessInBooks`.
 */
import { unlessInBooks } from '#cloud/posting/plain.ts'
import { policy } from './rules/policy.ts'

export default policy({ writes: { ShanChu: unlessInBooks } })
