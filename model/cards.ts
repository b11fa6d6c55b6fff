import type { Column } from './table.ts'

/** Places in `listMode`. A card inside another one has no room for state (2), category (3) and lines from 8 on. */
export const TITLE = 1
export const FIRST_LINE = 4
export const isOnNestedCard = (place: number) => place !== 2 && place !== 3 && place < 8

/** Finds the column that shows records of another table as cards: it tries the `types` one after the other. */
export const cardColumn = (columns: Column[], ...types: string[]): Column | undefined =>
  types.map((type) => columns.find((column) => column.type === type)).find(Boolean)
