/** What the card of a record shows of another one that it refers to. */
import type { Column } from './table.ts'

/** Whether a card inside another one shows this slot: there is no room for state (2), badge (3) and lines from 8 on. */
export const isOnNestedCard = (place: number) => place !== 2 && place !== 3 && place < 8

/** The column that shows another table's records as cards, looked for by one type after the other. */
export const cardColumn = (columns: Column[], ...types: string[]): Column | undefined =>
  types.map((type) => columns.find((column) => column.type === type)).find(Boolean)
