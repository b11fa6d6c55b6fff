import type { Database } from './types.ts'

/**
 * A collection by its name, or with the fields by which its records are looked up across companies (a staff record
 * by `name_fid`, say): each gets an index. `_id`, `gid`, `uid`, `sid` and `register_date` always have one.
 */
export type Collection = string | { name: string; keys: string[] }

/** Makes what is missing. Only collections named here can be read or written. */
export async function ensureCollections(_db: Database, _collections: Collection[]): Promise<void> {
  throw new Error('being written')
}
