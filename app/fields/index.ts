/** Every column type there is. Forms, search forms and the column designer find them here. */
import type { Column } from '#model/table.ts'
import type { FieldType } from './field.ts'
import { holdsNumber } from './text/reading.ts'

const files = import.meta.glob<FieldType>('./*/index.ts', { eager: true, import: 'default' })

export const fields: Record<string, FieldType> = Object.fromEntries(
  Object.entries(files).map(([file, type]) => [file.slice('./'.length, -'/index.ts'.length), type]),
)

/** Columns name types that were never made, too: those are texts. */
export const fieldOf = (type: string): FieldType => (Object.hasOwn(fields, type) ? fields[type]! : fields.text!)

/** Whatever else a user leaves there is told, and not stored. */
export const takesNumber = (column: Column) => fieldOf(column.type).numeric || holdsNumber(column)
