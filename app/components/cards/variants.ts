/** In a list each `listCard` holds a `listCard1`. On a form `listCardE` holds a `listCard1`, and that a `listCard2`. */
export interface Variant {
  nested: CardName
  /** The badge's colour, and that for tables whose lines take goods out of stock. */
  badge: [plain: string, minus: string]
  isInList?: boolean
  withoutPicture?: boolean
  /** The card inside is then shortened to its picture, its title and four lines. */
  shortensNested: 'always' | 'if the record has lines'
}

export type CardName = 'listCard' | 'listCard1' | 'listCard2' | 'listCardE'

const quiet: [string, string] = ['#dadada', '#959595']

export const variants: Record<CardName, Variant> = {
  listCard: { nested: 'listCard1', badge: ['#61A706', '#c3be18'], isInList: true, shortensNested: 'always' },
  listCard1: { nested: 'listCard2', badge: quiet, shortensNested: 'always' },
  listCard2: { nested: 'listCard2', badge: quiet, withoutPicture: true, shortensNested: 'always' },
  listCardE: { nested: 'listCard1', badge: quiet, shortensNested: 'if the record has lines' },
}
