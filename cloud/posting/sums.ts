import { amountsOf } from '#model/record-amounts.ts'
import type { Doc } from '#model/request.ts'
import { lockRows, type Database } from '#cloud/store/index.ts'
import { ofCompanies } from './lines.ts'
import type { Voucher } from './vouchers.ts'

/** Reckons a voucher's amounts from all of its lines: its form may have shown fewer. */
export const sumsOf = (record: Doc, { columns, lineColumns }: Voucher, detail: Doc[]): Doc =>
  amountsOf(
    { ...record, detail },
    { columns: columns.map(({ id }) => id), lineColumns: lineColumns.map(({ id }) => id) },
  )

export const lockLines = (tx: Database, { lineTable }: Voucher, { _id, gid }: Doc): Promise<Doc[]> =>
  lockRows(tx, lineTable, { sid: _id, ...ofCompanies(gid) })
