/** All column types, by name: each folder here is one. */
import type { Column } from '#model/table.ts'
import type { FieldType } from './field.ts'
import { holdsNumber } from './text/reading.ts'

const files = import.meta.glob<FieldType>('./*/index.ts', { eager: true, import: 'default' })

export const fields: Record<string, FieldType> = Object.fromEntries(
  Object.entries(files).map(([file, type]) => [file.slice('./'.length, -'/index.ts'.length), type]),
)

/** A column whose type does not exist is shown as a text. */
export const fieldOf = (type: string): FieldType => (Object.hasOwn(fields, type) ? fields[type]! : fields.text!)

/** Whether the column holds only numbers. If the user types anything else, he is told, and cannot save. */
export const takesNumber = (column: Column) => fieldOf(column.type).numeric || holdsNumber(column)
