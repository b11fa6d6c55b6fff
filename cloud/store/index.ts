/** Stores records as JSON documents in PostgreSQL, and finds them by the filters in the app's requests. */
export { transactionWithRetry } from './retry.ts'
export { refuseHuge } from './bounds.ts'
export { openDatabase } from './database.ts'
export { ensureCollections, isWaiting, timeIn } from './collections.ts'
export { greatestNumber } from './greatest-number.ts'
export { onBehalfOf, NOTICEABLE_WAIT } from './queue.ts'
export { mapWithPauses } from './pauses.ts'
export { withTimeLimit } from './time-limit.ts'
export { isOutOfReach } from './unreachable.ts'
export { name, sql } from './sql.ts'
export { count, find, findOne, lockRows, read, valuesInUse } from './read.ts'
export {
  claimKeys,
  closeSave,
  forgetOldSaveKeys,
  isUnchangedSince,
  keepMessages,
  messagesOf,
  releaseKey,
  saveKeyOf,
} from './save-keys.ts'
export { insert, makeDefault, merge, refuseLong, remove, update } from './write.ts'
export { Refusal } from './types.ts'
export type { Database, Sql, HiddenFields, View, ViewOf } from './types.ts'
