/** In what the four record cards differ. */
export interface Variant {
  /** The card of the record to which this one refers; it stands inside this card. */
  nested: CardName
  /** The badge's colour, and that for tables whose lines take goods out of stock. */
  badge: [plain: string, minus: string]
  /** The card is a row of a list, and shows all marks; the others stand inside a card or a form. */
  isRow?: boolean
  smallPicture: boolean
  /** When a nested card leaves out its icon, its badge and the later lines: "with lines" if the record has lines. */
  trims: 'always' | 'with lines'
}

export type CardName = 'listCard' | 'listCard1' | 'listCard2' | 'listCardE'

const quiet: [string, string] = ['#dadada', '#959595']

export const variants: Record<CardName, Variant> = {
  listCard: { nested: 'listCard1', badge: ['#61A706', '#c3be18'], isRow: true, smallPicture: true, trims: 'always' },
  listCard1: { nested: 'listCard2', badge: quiet, smallPicture: true, trims: 'always' },
  listCard2: { nested: 'listCard2', badge: quiet, smallPicture: false, trims: 'always' },
  listCardE: { nested: 'listCard1', badge: quiet, smallPicture: true, trims: 'with lines' },
}
