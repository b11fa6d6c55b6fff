import type { Doc, Filter } from '#model/request.ts'
import type { Database, View } from './types.ts'

export interface Inserted {
  /** In the order of the records. */
  ids: string[]
  /** How many are new: a record whose form key was stored before gets the id it got then, and is not stored again. */
  added: number
}

/** Stores the records as they are: stamping and cleaning are the caller's. An empty `_id` is replaced by a new one. */
export async function insert(_db: Database, _tbname: string, _docs: Doc[]): Promise<Inserted> {
  throw new Error('being written')
}

/**
 * Merges the fields of `content` into every matching record and tells how many there were. `view` limits the records
 * to those that the caller may change and the filter to the fields that he may see; without it nothing is limited.
 */
export async function update(
  _db: Database,
  _tbname: string,
  _filter: Filter,
  _content: Doc,
  _view?: View,
): Promise<number> {
  throw new Error('being written')
}

/** Deletes the matching records and tells how many there were; refuses an empty filter. */
export async function remove(_db: Database, _tbname: string, _filter: Filter, _view?: View): Promise<number> {
  throw new Error('being written')
}

/**
 * Makes the record that `filter` names by `_id` its owner's only one with the flags of `content`; the rest of the
 * filter names the owner. Tells how many other records lost a flag.
 */
export async function makeDefault(
  _db: Database,
  _tbname: string,
  _filter: Filter,
  _content: Doc,
  _view?: View,
): Promise<number> {
  throw new Error('being written')
}

/** No condition, or only empty values: what a delete must never be asked with. */
export function isEmptyFilter(filter: Filter | undefined): boolean {
  return Object.values(filter ?? {}).every((value) => value === '' || value === null || value === undefined)
}
