import type { Column } from '#model/table.ts'

export const heads = (columns: Column[]): [string[], string[], number[]] => [
  columns.map((column) => column.title),
  columns.map((column) => column.id),
  columns.map((_, index) => index),
]

export const emptyRecord = (columns: Column[]): Record<string, ''> =>
  Object.fromEntries(columns.map((column) => [column.id, '']))

export const everyField = (columns: Column[]): Record<string, 1> =>
  Object.fromEntries(columns.map((column) => [column.id, 1]))

/** With `Colr`, sheets load only the fields of the columns, and not whole records. */
export const headsAndFields = (columns: Column[]) => ({
  headArr: heads(columns),
  Col: emptyRecord(columns),
  Colr: everyField(columns),
})
