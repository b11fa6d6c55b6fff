/** Rows as a person would write them down: names in place of ids, no numbers, no sums. */
import type { Doc } from '#model/request.ts'

export type Row = Doc & {
  /** What other rows call this one where its first column would not do. */
  key?: string
  /** A record's lines. */
  detail?: Row[]
}

export interface Sheet {
  tbname: string
  rows: Row[]
}

/** `ids` is the heading: the columns that the values belong to. */
export const rows = (ids: string, ...values: unknown[][]): Row[] =>
  values.map((row) => Object.fromEntries(ids.split(' ').map((id, at) => [id, row[at]])))

export const sheet = (tbname: string, ids: string, ...values: unknown[][]): Sheet => ({
  tbname,
  rows: rows(ids, ...values),
})

/** A record with lines; `key` is what other records call it. */
export const voucher = (
  key: string,
  supplier: string,
  names: string,
  register_date: number,
  detail: Row[],
  more: Doc = {},
): Row => ({ key, supplier, names, register_date, detail, ...more })
