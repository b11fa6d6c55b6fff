/** How the cards differ: a list shows records as `listCard`, with the others inside it, and a form as `listCardE`. */
export interface Variant {
  nested: CardName
  /** The badge's colour, and that for tables whose lines take goods out of stock. */
  badge: [plain: string, minus: string]
  isRow?: boolean
  smallPicture: boolean
  /** When the smaller card inside is shortened: it then has no icon, no badge, and no more than four lines. */
  shortens: 'always' | 'if the record has lines'
}

export type CardName = 'listCard' | 'listCard1' | 'listCard2' | 'listCardE'

const quiet: [string, string] = ['#dadada', '#959595']

export const variants: Record<CardName, Variant> = {
  listCard: { nested: 'listCard1', badge: ['#61A706', '#c3be18'], isRow: true, smallPicture: true, shortens: 'always' },
  listCard1: { nested: 'listCard2', badge: quiet, smallPicture: true, shortens: 'always' },
  listCard2: { nested: 'listCard2', badge: quiet, smallPicture: false, shortens: 'always' },
  listCardE: { nested: 'listCard1', badge: quiet, smallPicture: true, shortens: 'if the record has lines' },
}
