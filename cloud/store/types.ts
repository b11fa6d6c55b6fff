import type { Filter } from '#model/request.ts'

/** A piece of SQL with the values it carries; pieces nest, and nothing of a request is ever part of the text. */
export interface Sql {
  readonly text: readonly string[]
  readonly values: readonly unknown[]
}

/** The fields of a collection that have an index. */
export interface Indexed {
  /** Found by their whole value, each with its name in statements. */
  keys: ReadonlyMap<string, Sql>
  /** Found by a part of their text, each with the pieces that are in its index. */
  parts: ReadonlyMap<string, Sql>
  /** Times by which records are sorted, the latest first. */
  times: readonly string[]
}

/** A database, or an open transaction of one: every store function takes it as its first argument. */
export interface Database {
  /** The known collections; a request can name no other table. */
  readonly collections: ReadonlyMap<string, Indexed>
  query<Row = Record<string, any>>(statement: Sql): Promise<Row[]>
  /** All of it or nothing; inside a transaction it joins that one. */
  transaction<T>(work: (tx: Database) => Promise<T>): Promise<T>
  /** Sends news to all server processes on this database, of less than 8,000 bytes. */
  notify(channel: string, payload: string): Promise<void>
  /** Resolves a function that ends it. `missed` is called after the connection was lost, and perhaps news with it. */
  listen(channel: string, heard: (payload: string) => void, missed?: () => void): Promise<() => Promise<void>>
  /** Runs work without a time limit, such as the building of an index. */
  unhurried<T>(work: (db: Database) => Promise<T>): Promise<T>
  close(): Promise<void>
  /** How many queries it works on at once: 1 in the embedded database. */
  readonly concurrency: number
  /** Called with the bytes of each write, where they are counted. */
  readonly wrote?: (bytes: number) => void
}

/**
 * What a user may see of a table. It holds wherever a request names the table: in a filter, a projection, a sort, a
 * group or a join, since a hidden field that can be filtered can be guessed.
 */
export interface View {
  /** The rows, as a filter in the request's own language; false when there are none. */
  rows: Filter | false
  /** Whether he may name the field, the first part of a path. Without this he may name all; `_id` he always may. */
  shows?: (field: string) => boolean
  veils?: Veil[]
  /** Rows that a write leaves as they are. */
  except?: Filter
  /** Bytes of a changed record, where it may have fewer than usual. */
  longest?: number
}

/** Hides fields on some of the rows. */
export interface Veil {
  /** The hidden fields; even `_id` may be among them. */
  fields: string[]
  /** Turns `fields` around: only these are shown, and all others are hidden. */
  isRest?: boolean
  /** The rows on which nothing is hidden; false when there are none. */
  clear: Filter | false
  /** Phone numbers show a part: 137****0077. */
  leavesPart?: boolean
}

export type ViewOf = (tbname: string) => Promise<View>

/** Ends a request that is faulty or not allowed, with a text that the user reads. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 403,
    /** With these the app shows the text as a question. If the user says yes, it sends the request again with them. */
    readonly agree?: string[],
  ) {
    super(message)
  }
}
