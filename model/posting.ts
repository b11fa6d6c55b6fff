/** How a saved voucher changes stocks, and when it is refused: form and server share these rules. */
import { difference, fixed, isNumeric, sum, toNumber } from './amount.ts'
import type { Doc } from './request.ts'
import type { Column } from './table.ts'

export type Sign = '+' | '-'

export const isSign = (value: unknown): value is Sign => value === '+' || value === '-'

/** A stored voucher's field that changes with each save. A form that knows an older value is out of date. */
export const SAVE_KEY = 'save_key'

/** When the voucher was last saved. `up_time` can't tell this: on some forms the user types that date. */
export const SAVED_AT = 'save_time'

interface VoucherColumns {
  columns: Column[]
  lineColumns: Column[]
  withoutPartner?: boolean
}

/** `productId` of a line may hold a record (its goods, or a debt that it settles), or just an id. */
export const isRecord = (reference: unknown): reference is Doc =>
  typeof reference === 'object' && reference !== null && !Array.isArray(reference)

/** Lines that name goods, debts or delivered pieces have quantities; those of pay runs, for example, have none. */
export const hasQuantities = (lineColumns: Column[]) => lineColumns.some(({ id }) => id === 'quantity')

/** The lines that move stock or settle debts: all above the first line that names no goods and no debt. */
export function postedLines<Line extends Doc>(lines: Line[]): Line[] {
  const end = lines.findIndex((line) => !isRecord(line.productId))
  return end < 0 ? lines : lines.slice(0, end)
}

/** Finds the lines that have moved a stock or settled a debt. */
export const POSTED = { oldQuantity: { $gte: -Number.MAX_SAFE_INTEGER } }

/** Whether a voucher's line names this record. For example, a payment has a line for each debt that it settles. */
export const isUsed = ({ used }: Doc) => String(used) === '1'

/** The sum of a record that can be settled or paid. Goods and people have none. */
export const worthOf = ({ dueAmount, amount }: Doc): unknown => dueAmount ?? amount

/** Ends a message about a record: "：SPCK25061001 纸" tells the user which one. */
export function whichRecord({ inNumber, outNumber, names, name, productId }: Doc): string {
  const words = [inNumber || outNumber, names || name || (isRecord(productId) && productId.name)].filter(Boolean)
  return words.length ? `：${words.join(' ')}` : ''
}

/**
 * Returns the field with the id of the customer or supplier whose debts a receipt or payment settles. Returns undefined
 * for vouchers that settle no debts, such as deliveries.
 */
export function partnerField([partner]: Column[], [debtPartner]: Column[] = []): string | undefined {
  return partner?.selTbname && partner.id === debtPartner?.id && partner.selTbname === debtPartner.selTbname
    ? `${partner.id}_fid`
    : undefined
}

/** Returns a message such as "属于白鹭茶行" if a debt belongs to another customer or supplier than the voucher. */
export const foreignTo = (partner: unknown, item: Doc, field: string) =>
  item[field] && item[field] !== partner ? `属于${item[field.replace(/_fid$/, '')] || '别人'}` : ''

/** Sent with a line: the sum of the record named by the line, as the user saw it. The server refuses outdated sums. */
export const SEEN_KEY = 'seen_amount'

/** Sent with a line if the record named by the line was partly paid: the unpaid rest, as the user saw it. */
export const SEEN_REST = 'seen_rest'

/** The time at which a user last typed the stock of an article. The typed stock includes all earlier deliveries. */
export const COUNTED_AT = 'counted_time'

/** Larger numbers lose their last digits, and the stock would stay wrong. */
export const TOO_MUCH = 1e15

const isMissing = (value: unknown) => value === undefined || value === null || value === '' || value === 0

export function refusalOf(record: Doc, { columns, lineColumns, withoutPartner }: VoucherColumns): string | undefined {
  const [partner] = columns
  if (partner && !withoutPartner && !record[`${partner.id}_fid`]) return `操作终止，${partner.title}不存在`
  if (!hasQuantities(lineColumns) || !Array.isArray(record.detail)) return undefined
  const refusal = incomplete(record.detail)
  const isFree = refusal && record.detail[placeOfIncomplete(record.detail)].unitPrice === 0
  return isFree && areGoods(lineColumns) ? `${refusal}。${GIFT}` : (refusal ?? uncountable(record.detail))
}

export const GIFT = '赠送的商品请照填单价，再用优惠额减去'

/** Whether the lines are about goods: only goods can be counted in one unit and paid in another. */
export const areGoods = (lineColumns: Column[]) => lineColumns.some(({ id }) => id === 'conUnit')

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

/** Returns undefined if a user has typed words in place of the stock. */
export function movedStock(level: unknown, change: unknown, sign: Sign): number | undefined {
  if (!isMissing(level) && !isNumeric(level)) return undefined
  return sign === '+' ? sum(level, change) : difference(level, change)
}

const WORDS_FOR_NOTHING = ['undefined', 'NaN']

/** The running balance of a partner or the company is a text with one decimal. No voucher moves a balance yet. */
export function movedBalance(balance: unknown, change: unknown, sign: Sign): string | undefined {
  const moved = movedStock(WORDS_FOR_NOTHING.includes(String(balance)) ? 0 : balance, change, sign)
  return moved === undefined ? undefined : fixed(moved, 1)
}
