/** What the store and those who use it agree on. */
import type { Filter } from '#model/request.ts'

/** A piece of SQL with the values it carries; pieces nest, and nothing of a request is ever part of the text. */
export interface Sql {
  readonly text: readonly string[]
  readonly values: readonly unknown[]
}

/** How the records of a collection are found. */
export interface Indexed {
  /** By the whole value of these fields, each as statements name it. */
  keys: ReadonlyMap<string, Sql>
  /** By a part of what these hold: what its index knows of it. */
  parts: ReadonlyMap<string, Sql>
  /** In the order of these times, the latest first. */
  times: readonly string[]
}

/** A database, or an open transaction of one: every store function takes it as its first argument. */
export interface Database {
  /** The known collections, each with the fields that have an index; no other table can be named by a request. */
  readonly collections: ReadonlyMap<string, Indexed>
  query<Row = Record<string, any>>(statement: Sql): Promise<Row[]>
  /** All of it or nothing; inside a transaction it joins that one. */
  transaction<T>(work: (tx: Database) => Promise<T>): Promise<T>
  /** News for every server process on this database; a payload stays under 8,000 bytes. */
  notify(channel: string, payload: string): Promise<void>
  /** Resolves the way to stop. `missed` is called when the line was lost for a while, and news with it. */
  listen(channel: string, heard: (payload: string) => void, missed?: () => void): Promise<() => Promise<void>>
  /** For work that may take hours, such as an index: no limit of time ends it. */
  unhurried<T>(work: (db: Database) => Promise<T>): Promise<T>
  close(): Promise<void>
  /** How many questions it works on at once. */
  readonly concurrency: number
  /** Hears how many bytes of records are written, where somebody counts them. */
  readonly wrote?: (bytes: number) => void
}

/**
 * What one caller may see of one table. It holds wherever the table is named: in a filter, a projection, a sort,
 * a group or a join, since a hidden field that can be filtered can be guessed.
 */
export interface View {
  /** The rows, as a filter in the request's own language; false when there are none. */
  rows: Filter | false
  /** The first part of a field path. Without it every field may be named; `_id` always may. */
  shows?: (field: string) => boolean
  /** What is hidden on some of the rows only. */
  veils?: Veil[]
  /** Rows that a write leaves as they are. */
  except?: Filter
  /** The bytes that a changed record may come to, where that is less than usual. */
  longest?: number
}

export interface Veil {
  /** Even the id may be among them. */
  fields: string[]
  /** The fields are those that stay, and all others are hidden. */
  isRest?: boolean
  /** The rows on which they are not hidden; false when there are none. */
  clear: Filter | false
  /** Of a phone number this much can be read: 137****0077. */
  leavesPart?: boolean
}

export type ViewOf = (tbname: string) => Promise<View>

/** What a caller asked for wrongly or may not have; its text is for people. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 403,
    /** Makes a question of it: a request that names all of these goes through. */
    readonly agree?: string[],
  ) {
    super(message)
  }
}
