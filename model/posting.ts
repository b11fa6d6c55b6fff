/** How a saved voucher changes stocks and balances, and when it is refused: form and server share these rules. */
import { difference, fixed, isNumeric, sum, toNumber } from './amount.ts'
import type { Doc } from './request.ts'
import type { Column } from './table.ts'

/** Whether what stands on the lines is added to a stock or a balance, or taken from it. */
export type Sign = '+' | '-'

export const isSign = (value: unknown): value is Sign => value === '+' || value === '-'

/** A stored voucher's field that changes with each save. A form that knows an older value is out of date. */
export const SAVE_KEY = 'save_key'

/** The field with the time of the last save, which none of the dates on the form tells. */
export const SAVED_AT = 'save_time'

/** What the checks need to know of a voucher's table. */
export interface VoucherColumns {
  columns: Column[]
  lineColumns: Column[]
  /** The first column names no partner. */
  withoutPartner?: boolean
}

/** Whether a line's `productId` holds a record (its goods, or a debt that it settles), not just an id or nothing. */
export const isNamed = (reference: unknown): reference is Doc =>
  typeof reference === 'object' && reference !== null && !Array.isArray(reference)

export const hasQuantities = (lineColumns: Column[]) => lineColumns.some(({ id }) => id === 'quantity')

/** The lines that count for the stock: those in front of the first one that names no goods. */
export function postedLines<Line extends Doc>(lines: Line[]): Line[] {
  const end = lines.findIndex((line) => !isNamed(line.productId))
  return end < 0 ? lines : lines.slice(0, end)
}

/** Another record builds on it: settles it, pays it or counts on it. */
export const isUsed = ({ used }: Doc) => String(used) === '1'

/** What is owed for a record that can be settled or paid. Goods and people have no such amount. */
export const worthOf = ({ dueAmount, amount }: Doc): unknown => dueAmount ?? amount

/** What people find it by, to stand behind a message about it: its number and its name. */
export function calling({ inNumber, outNumber, names, name, productId }: Doc): string {
  const words = [inNumber || outNumber, names || name || (isNamed(productId) && productId.name)].filter(Boolean)
  return words.length ? `：${words.join(' ')}` : ''
}

/** For vouchers that settle others, as a payment settles deliveries: the field with the id of the partner of both. */
export function partnerField([own]: Column[], [theirs]: Column[] = []): string | undefined {
  return own?.selTbname && own.id === theirs?.id && own.selTbname === theirs.selTbname ? `${own.id}_fid` : undefined
}

/** Why a line may not name this record: it belongs to another partner. Empty if it is this partner's, or has none. */
export const foreignTo = (partner: unknown, item: Doc, field: string) =>
  item[field] && item[field] !== partner ? `属于${item[field.replace(/_fid$/, '')] || '别人'}` : ''

/** A sent line's field: what was owed for its record when the user chose it. The server refuses if that has changed. */
export const SEEN_KEY = 'seen_amount'

/** A sent line's field: what was left to pay of its record, where a part was paid already. */
export const SEEN_REST = 'seen_rest'

/** When a user has last counted an article: its stock is then what he has typed, and no sum of deliveries. */
export const COUNTED_AT = 'counted_time'

/** From here on a number loses its last digits, and a stock would never be right again. */
export const TOO_MUCH = 1e15

const isMissing = (value: unknown) => value === undefined || value === null || value === '' || value === 0

/** Why a voucher cannot be saved, in words for people. */
export function refusalOf(record: Doc, { columns, lineColumns, withoutPartner }: VoucherColumns): string | undefined {
  const [partner] = columns
  if (partner && !withoutPartner && !record[`${partner.id}_fid`]) return `操作终止，${partner.title}不存在`
  if (!hasQuantities(lineColumns) || !Array.isArray(record.detail)) return undefined
  const refusal = incomplete(record.detail)
  const isFree = refusal && record.detail[placeOfIncomplete(record.detail)].unitPrice === 0
  return isFree && areGoods(lineColumns) ? `${refusal}。${GIFT}` : (refusal ?? uncountable(record.detail))
}

/** How goods are entered that cost nothing. */
export const GIFT = '赠送的商品请照填单价，再用优惠额减去'

/** Only goods are counted in one unit and paid in another. */
export const areGoods = (lineColumns: Column[]) => lineColumns.some(({ id }) => id === 'conUnit')

/** The place of the first posted line that lacks its unit or its price; -1 when all have them. */
export const placeOfIncomplete = (lines: Doc[]) =>
  postedLines(lines).findIndex(({ unit, unitPrice }) => isMissing(unit) || unitPrice === 0 || !isNumeric(unitPrice))

export function incomplete(lines: Doc[]): string | undefined {
  const at = placeOfIncomplete(lines)
  return at < 0 ? undefined : `操作被取消，第${at + 1}项内容不完整`
}

function uncountable(lines: Doc[]): string | undefined {
  const at = lines.findIndex(({ quantity }) => Math.abs(toNumber(quantity)) >= TOO_MUCH)
  return at < 0 ? undefined : `操作被取消，第${at + 1}项数值超限，最大值:不能超过1千万亿`
}

/** The new level of a stock; undefined where its field holds words. */
export function movedStock(level: unknown, change: unknown, sign: Sign): number | undefined {
  if (!isMissing(level) && !isNumeric(level)) return undefined
  return sign === '+' ? sum(level, change) : difference(level, change)
}

const WORDS_FOR_NOTHING = ['undefined', 'NaN']

/** A running balance is a text with one decimal. */
export function movedBalance(balance: unknown, change: unknown, sign: Sign): string | undefined {
  const moved = movedStock(WORDS_FOR_NOTHING.includes(String(balance)) ? 0 : balance, change, sign)
  return moved === undefined ? undefined : fixed(moved, 1)
}
