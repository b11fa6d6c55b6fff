import { isNumeric } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { isNothing } from '#app/common/record/record.ts'
import { takesNumber } from '#app/fields/index.ts'

/** A field that the user can correct, and that holds something else than the number it is for. */
export const unreadNumber = (record: Doc, columns: Column[]): Column | undefined =>
  columns.find(
    (column) =>
      takesNumber(column) &&
      !column.hidden &&
      !column.readOnly &&
      !isNothing(record[column.id]) &&
      !isNumeric(record[column.id]),
  )
