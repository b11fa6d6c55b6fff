export interface Variant {
  /** The smaller card inside this one. For example, the card of a delivery's line contains the card of the goods. */
  nested: CardName
  /** `goesOut` is for tables whose lines take goods out of stock, or pay money. */
  categoryColours: { usual: string; goesOut: string }
  isInList?: boolean
  withoutPicture?: boolean
  /** A shortened card shows only its picture, its title and four texts. */
  shortensNested: 'always' | 'if the record has lines'
}

/** `listCardE` is for lines on forms. */
export type CardName = 'listCard' | 'listCard1' | 'listCard2' | 'listCardE'

const greyColours = { usual: '#dadada', goesOut: '#959595' }

export const variants: Record<CardName, Variant> = {
  listCard: {
    nested: 'listCard1',
    categoryColours: { usual: '#61A706', goesOut: '#c3be18' },
    isInList: true,
    shortensNested: 'always',
  },
  listCard1: { nested: 'listCard2', categoryColours: greyColours, shortensNested: 'always' },
  listCard2: { nested: 'listCard2', categoryColours: greyColours, withoutPicture: true, shortensNested: 'always' },
  listCardE: { nested: 'listCard1', categoryColours: greyColours, shortensNested: 'if the record has lines' },
}
