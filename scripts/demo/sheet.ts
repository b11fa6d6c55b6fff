/** The demo books as a person would write them: with names instead of ids, and without document numbers and sums. */
import type { Doc } from '#model/request.ts'

export type Row = Doc & {
  /** The name by which other rows refer to this one; without it they use its first column. */
  key?: string
  detail?: Row[]
}

export interface Sheet {
  tbname: string
  rows: Row[]
}

/** `ids` names the columns of the values, with spaces between them. */
export const rows = (ids: string, ...values: unknown[][]): Row[] =>
  values.map((row) => Object.fromEntries(ids.split(' ').map((id, at) => [id, row[at]])))

export const sheet = (tbname: string, ids: string, ...values: unknown[][]): Sheet => ({
  tbname,
  rows: rows(ids, ...values),
})

export const voucher = (
  key: string,
  supplier: string,
  names: string,
  register_date: number,
  detail: Row[],
  more: Doc = {},
): Row => ({ key, supplier, names, register_date, detail, ...more })
