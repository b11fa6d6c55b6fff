/** Documents in PostgreSQL, asked for in the language of the app's requests. */
export { openDatabase } from './database.ts'
export { ensureCollections, isWaiting, timeIn } from './collections.ts'
export { greatestNumber } from './numbers.ts'
export { name, sql } from './sql.ts'
export { count, find, findOne, lockRows, read, valuesInUse } from './read.ts'
export { claim, forgetOldClaims, insert, isEmptyFilter, makeDefault, merge, remove, update } from './write.ts'
export { Refusal } from './types.ts'
export type { Database, Sql, View, ViewOf } from './types.ts'
