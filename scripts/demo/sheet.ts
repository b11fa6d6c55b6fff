/** The demo books as a person would write them: with names instead of ids, and without document numbers and sums. */
import type { Doc } from '#model/request.ts'

export type Row = Doc & {
  /** Other rows refer to this row by its `key`, or by its first column if it has no `key`. */
  key?: string
  detail?: Row[]
}

export interface Sheet {
  tbname: string
  rows: Row[]
}

export const rows = (fields: string, ...values: unknown[][]): Row[] =>
  values.map((row) => Object.fromEntries(fields.split(' ').map((field, at) => [field, row[at]])))

export const sheet = (tbname: string, fields: string, ...values: unknown[][]): Sheet => ({
  tbname,
  rows: rows(fields, ...values),
})

export const voucher = (
  key: string,
  supplier: string,
  names: string,
  register_date: number,
  detail: Row[],
  more: Doc = {},
): Row => ({ key, supplier, names, register_date, detail, ...more })
