/** What the card of a record shows of another one that it refers to. */
import type { Column } from './table.ts'

/** Inside another card there is no room for the state, the badge and the later lines. */
export const isOnNestedCard = (place: number) => place !== 2 && place !== 3 && place < 8

/** The column that shows another table's records as cards, looked for by one type after the other. */
export const cardColumn = (columns: Column[], ...types: string[]): Column | undefined =>
  types.map((type) => columns.find((column) => column.type === type)).find(Boolean)
