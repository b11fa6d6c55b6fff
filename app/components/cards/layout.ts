/** Works out what the card of a record shows. Its slots are, in this order: picture, title, state, category, lines. */
import { isOnNestedCard } from '#model/cards.ts'
import { previewOf, type LogItem } from '#model/chat.ts'
import { plain } from '#model/amount.ts'
import { restHint } from '#model/open-records.ts'
import { isRecord } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import type { CardSlot, Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { gettime } from '#app/common/text/dateUtil.ts'
import { referredBy } from '#app/common/record/referred.ts'
import { cardText } from '#app/common/text/texts.ts'
import type { Variant } from './variants.ts'

export interface CardLine {
  colname: string
  label: string
  text: string
  wide: boolean
  isLastMessage?: boolean
}

export interface Mark {
  picture?: string
  colour?: string
  text?: string
  kind: 'icon' | 'follow-state' | 'unread' | 'category'
}

export const isEmpty = (value: unknown) => !value || (typeof value === 'number' && Number.isNaN(value))

/** Lists show cards only for tables whose picture slot names a column. */
export const hasPictureSlot = (slots: CardSlot[]) => slots[0]?.project === '主图' && !isEmpty(slots[0].cnColName)

const WHITE = '#ffffff'
/** These fields get no line of text: `images` is shown as a picture, the record in `productId` as a smaller card. */
const fieldsBesideLines = ['images', 'productId']
const columnOf = (fa: PageData, slot: CardSlot): Column | undefined =>
  (slot.ind ?? -1) < 0 ? undefined : fa.tb_options?.columns[slot.ind!]
const labelOf = (slot: CardSlot, colon = ':') => (slot.checked ? slot.cnColName + colon : '')

const itemName = (column: Column, value: unknown) =>
  column.items?.find((item) => String(item._id) === String(value))?.name

/** A partly paid amount is "100（未结30）" or, in a partner's open items (`supplierId`), "30（共100）". */
function textIn(record: Doc, { colname }: CardSlot, fa: PageData, text: string) {
  const hint = restHint(record, colname)
  const [first, beside] = fa.opid === 'supplierId' ? [plain(record.rest), `共${text}`] : [text, hint]
  return hint ? `${first}（${beside}）` : text
}

export function cardTitle(slots: CardSlot[], record: Doc): CardLine | undefined {
  const slot = slots[1]
  if (!slot || isEmpty(slot.cnColName) || fieldsBesideLines.includes(slot.colname)) return undefined
  return { colname: slot.colname, label: labelOf(slot), text: String(record[slot.colname] ?? ''), wide: true }
}

export const cardLines = (slots: CardSlot[], record: Doc, fa: PageData, { isInList }: Variant): CardLine[] =>
  slots.slice(4).flatMap((slot) => {
    const value = record[slot.colname]
    if (fieldsBesideLines.includes(slot.colname) || isEmpty(value)) return []
    const line = (text: string, wide: boolean, label = labelOf(slot)) => [{ colname: slot.colname, label, text, wide }]
    if (isInList && slot.colname === 'log') return lastMessage(value, slot.colname, fa)
    const column = columnOf(fa, slot)
    const text = textIn(record, slot, fa, cardText(value, column))
    if (!text || (typeof value === 'object' && !Array.isArray(value))) return []
    if (column?.type === 'calendar') return line(text, false)
    if (isInList && column?.type === 'datetime') return line(text, false, '')
    if (column?.items && !Array.isArray(value)) return itemName(column, value) ? line(text, true) : []
    return line(text, (labelOf(slot) + text).length > 12)
  })

function lastMessage(log: Doc[], colname: string, fa: PageData): CardLine[] {
  const lastEntry = fa.opid === 'friendId' && Array.isArray(log) ? log.at(-1) : undefined
  if (!lastEntry) return []
  const text = previewOf(lastEntry as LogItem)
  return [
    { colname, label: '', text, wide: true, isLastMessage: true },
    ...(lastEntry.createTime ? [{ colname, label: '', text: gettime(lastEntry.createTime), wide: true }] : []),
  ]
}

export function marksOf(slots: CardSlot[], record: Doc, fa: PageData, { isInList, categoryColours }: Variant): Mark[] {
  const marks: Mark[] = []
  const [stateSlot, categorySlot] = [slots[2], slots[3]]
  if (stateSlot?.colname && fa.icon) marks.push(...stateIcon(record[stateSlot.colname], fa.icon))
  if (isInList) {
    if (!isEmpty(record.used) && !fa.follow) marks.push({ kind: 'icon', picture: 'used.png' })
    // on lists of people: whether the user follows them, or has blocked them
    if (fa.follow) marks.push({ kind: 'follow-state', picture: fa.follow[Number(record.state) || 0] })
    if (Number(record.infoCount) >= 1) marks.push({ kind: 'unread', text: String(record.infoCount) })
  }
  if (stateSlot?.colname && !fa.icon) marks.push({ kind: 'icon', picture: 'gantanhao.png', colour: '#ff0000' })
  const value = categorySlot?.colname ? record[categorySlot.colname] : undefined
  if (categorySlot && !isEmpty(value)) {
    const column = columnOf(fa, categorySlot)
    const text = isInList && column?.type === 'radioGroup' ? itemName(column, value) : String(value)
    if (text)
      marks.push({ kind: 'category', text, colour: takesOut(fa) ? categoryColours.goesOut : categoryColours.usual })
  }
  return marks
}

const takesOut = (fa: PageData) => fa.detail?.symbols === '-' || fa.symbols === '-'

/**
 * A state is a number: the place of its picture in the list. An empty text or null counts as 0.
 * A record that lacks the field, or has a negative number in it, gets the last picture.
 */
function stateIcon(state: unknown, [pictures, colours]: [string[], string[]]): Mark[] {
  const value = state === '' || state === null ? 0 : Number(state)
  const place = value >= 0 ? value : colours.length - 1
  const picture = pictures[place]
  // an icon gets no white background: it would show on the grey cards that lie inside others
  return picture ? [{ kind: 'icon', picture, colour: colours[place] === WHITE ? undefined : colours[place] }] : []
}

export const miniCardLines = (slots: CardSlot[], record: Doc, fa: PageData): CardLine[] =>
  slots.flatMap((slot) => {
    const value = record[slot.colname]
    if (slot.colname === 'images' || isEmpty(value) || typeof value === 'object') return []
    const text = textIn(record, slot, fa, cardText(value, columnOf(fa, slot)))
    return [{ colname: slot.colname, label: `${slot.cnColName}:`, text, wide: false }]
  })

/** The texts for one article of a delivery, for example. Its name comes first, unless a nested card shows the name. */
export function linesOnForm(slots: CardSlot[], record: Doc, fa: PageData): CardLine[] {
  const lines = slots.flatMap((slot) => {
    const value = record[slot.colname]
    const isIdBesideName = slot.colname === 'productId' && !isEmpty(record.name)
    if (slot.colname === 'images' || isIdBesideName || isEmpty(value) || typeof value === 'object') return []
    const [label, text] = [labelOf(slot, '：'), textIn(record, slot, fa, cardText(value, columnOf(fa, slot)))]
    return [{ colname: slot.colname, label, text, wide: (label + text).length > 16 }]
  })
  if (isEmpty(record.name) || isRecord(record.productId)) return lines
  return [{ colname: 'name', label: '', text: String(record.name), wide: true }, ...lines]
}

const slotsOf = (fa?: PageData): CardSlot[] | undefined => fa?.tb_options?.listMode

/** Returns the slots of the smaller card inside, if there is one: the card of the goods in a line, for example. */
export function nestedSlots(record: Doc, fa: PageData, { shortensNested }: Variant): CardSlot[] | undefined {
  const slots = slotsOf(referredBy(fa, record.productId)?.page)
  if (!slots) return undefined
  const hasLines = (slotsOf(fa.detail)?.length ?? 0) > 4
  // the server sends visitors of a shared page only the fields of the shortened card
  const isShortened = shortensNested === 'always' || hasLines || da.share
  if (!isShortened) return slots
  return slots.map((slot, place) => (isOnNestedCard(place) ? slot : { ...slot, colname: '', ind: -1 }))
}
