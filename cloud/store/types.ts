import type { Filter } from '#model/request.ts'

/** A piece of SQL with its values. A value can be another piece of SQL. Nothing of a request is ever part of `text`. */
export interface Sql {
  readonly text: readonly string[]
  readonly values: readonly unknown[]
}

/** The fields of a table that have an index: for whole values, for parts of a text, or for times. */
export interface Indexed {
  keys: ReadonlyMap<string, Sql>
  parts: ReadonlyMap<string, Sql>
  times: readonly string[]
}

/** A database, or an open transaction. */
export interface Database {
  /** The tables that a request can name, with their indexes. */
  readonly collections: ReadonlyMap<string, Indexed>
  query<Row = Record<string, any>>(statement: Sql): Promise<Row[]>
  /** Stores all that `work` writes, or nothing. Inside another transaction, `work` belongs to that one. */
  transaction<T>(work: (tx: Database) => Promise<T>): Promise<T>
  /** Sends a text of less than 8,000 bytes to all server processes on this database. */
  notify(channel: string, payload: string): Promise<void>
  /** Returns a function that stops listening. After a lost connection `missed` is called: news may be missing. */
  listen(channel: string, heard: (payload: string) => void, missed?: () => void): Promise<() => Promise<void>>
  withoutTimeLimit<T>(work: (db: Database) => Promise<T>): Promise<T>
  close(): Promise<void>
  /** How many queries run at once: 1 in the embedded database. */
  readonly concurrency: number
  /** Called with the bytes of all that is added or changed, to limit how much a user can write in a day. */
  readonly countBytes?: (bytes: number) => void
}

/**
 * The records that a user may see or change. He can't search or sort by hidden fields, since the result would tell him
 * their values.
 */
export interface View {
  rows: Filter | false
  /**
   * Tells whether the user sees a field. Without this function he sees all. For `detail.amount` it is called with
   * `detail`. Only `hiddenFields` can hide `_id`.
   */
  shows?: (field: string) => boolean
  hiddenFields?: HiddenFields[]
  /** Records that a change or a deletion must leave as they are. */
  except?: Filter
  /** The most bytes that a changed record may have, in place of the usual limit. */
  longest?: number
}

/** Fields that a user sees only on the records that `shownOn` finds; `false` finds none. */
export interface HiddenFields {
  fields?: string[]
  /** In place of `fields`: hides all fields but these. */
  allExcept?: string[]
  shownOn: Filter | false
  /** Shows a part of phone numbers: 137****0077. */
  leavesPart?: boolean
}

export type ViewOf = (tbname: string) => Promise<View>

/** Ends a request with a text for the user, who reads why it was refused. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 403,
    /**
     * If this list is given, the app shows `message` as a question. When the user says yes, the form sends the list back.
     * Only `OVERTAKEN` is no question: its list has the id of the record that the form must load anew.
     */
    readonly agree?: string[],
  ) {
    super(message)
  }
}
