/** All column types, by their names. */
import type { Column } from '#model/table.ts'
import type { FieldType } from './field.ts'
import { holdsNumber } from './text/reading.ts'

const files = import.meta.glob<FieldType>('./*/index.ts', { eager: true, import: 'default' })

export const fields: Record<string, FieldType> = Object.fromEntries(
  Object.entries(files).map(([file, type]) => [file.slice('./'.length, -'/index.ts'.length), type]),
)

/** The type of this name. Some columns name one that does not exist: they are shown as texts. */
export const fieldOf = (type: string): FieldType => (Object.hasOwn(fields, type) ? fields[type]! : fields.text!)

/** Whether the field takes only numbers. If the user leaves anything else there, he is told, and cannot save. */
export const takesNumber = (column: Column) => fieldOf(column.type).numeric || holdsNumber(column)
