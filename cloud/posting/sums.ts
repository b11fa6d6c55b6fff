import { amountsOf } from '#model/record-amounts.ts'
import type { Doc } from '#model/request.ts'
import type { Voucher } from './vouchers.ts'

/** What a voucher comes to by all of its lines, whatever its user has been shown. */
export const sumsOf = (record: Doc, { columns, lineColumns }: Voucher, detail: Doc[]): Doc =>
  amountsOf(
    { ...record, detail },
    { columns: columns.map(({ id }) => id), lineColumns: lineColumns.map(({ id }) => id) },
  )
