import type { Column } from './table.ts'

/** Places on a card, in the order of `listMode`. 0 is the picture, 1 the title, 2 the state, 3 the category. */
export const TITLE = 1
export const FIRST_LINE = 4
/** A card inside another card shows no state, no category, and only four lines. */
export const isOnNestedCard = (place: number) => place !== 2 && place !== 3 && place < 8

/** Finds the column that shows records of another table as cards: it tries the `types` one after the other. */
export const cardColumn = (columns: Column[], ...types: string[]): Column | undefined =>
  types.map((type) => columns.find((column) => column.type === type)).find(Boolean)
