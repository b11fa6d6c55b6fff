/** The four record cards share one design and differ in this. */
export interface Variant {
  /** The card that draws the record this one refers to. */
  nested: CardName
  /** The badge's colour; the second one for tables whose lines take goods out. */
  badge: [plain: string, minus: string]
  /** A row of a list, with all its marks; the others are drawn inside something else. */
  isRow?: boolean
  smallPicture: boolean
  /** Whether a nested card leaves out its icon, its badge and the later lines. */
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
