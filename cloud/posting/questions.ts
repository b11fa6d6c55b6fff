/** Before a voucher is stored, the server asks its user about likely slips, such as a zero too many. */
import { isNumeric, plain, sum, toNumber } from '#model/amount.ts'
import { leftOf } from '#model/open-records.ts'
import { areGoods, whichRecord } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { Save } from '#model/voucher.ts'
import { Refusal } from '#cloud/store/index.ts'
import { textOf } from './fields.ts'
import { isPosted, type Line } from './lines.ts'
import { amountSettledBy } from './rest.ts'
import type { Voucher } from './vouchers.ts'

interface Saving {
  lines: Line[]
  linesAfter: Doc[]
  items: Map<string, Doc>
  record: Doc
  recordBefore?: Doc
  hasNoLines: boolean
}

/** The user is not asked again about values that he has confirmed, nor about values that are already stored. */
export function askAboutSlips(voucher: Voucher, saving: Saving, { agreed = [] }: Save) {
  const { lines, linesAfter, items } = saving
  const ofLines = lines.flatMap((line, at) => {
    const [item, lineAfter] = [items.get(line.itemId), linesAfter[at]!]
    const stored = line.stored?.productId === line.itemId ? line.stored : undefined
    const slips = [addedForDeducted(voucher, lineAfter, stored)]
    if (item && isPosted(lineAfter))
      slips.push(inAnotherUnit(voucher, item, lineAfter, stored), moreThanLeft(voucher, item, lineAfter, stored))
    return slips.flatMap((text) => (text ? `第${at + 1}项${text}` : []))
  })
  const alreadyAgreed = new Set(agreed)
  const questions = [...ofLines, ...slipsInSums(voucher, saving)].filter((text) => !alreadyAgreed.has(text))
  if (questions.length)
    throw new Refusal(`${questions.join('\n')}${questions.length > 1 ? '\n' : '，'}是否继续？`, 409, questions)
}

/** Cut short, since thousands of questions may repeat the name of the same article. */
const shortText = (text: unknown) => textOf(text).trim().slice(0, 50)

/** Asks about a line whose unit differs from that of the stock: two tons of paper would count as two sheets. */
function inAnotherUnit({ lineColumns }: Voucher, goods: Doc, { quantity, unit: typed }: Doc, stored?: Doc) {
  const [unit, counted] = [typed, goods.unit].map(shortText)
  if (!areGoods(lineColumns) || !unit || !counted || unit === counted || !toNumber(quantity)) return ''
  if (stored?.unit === typed && toNumber(stored?.quantity) === toNumber(quantity)) return ''
  const { title } = lineColumns.find(({ id }) => id === 'conUnit')!
  const count = plain(quantity)
  return `填了${count}${unit}，${shortText(goods.name)}却按${counted}计数：换算请填“${title}”，否则存量变动${count}${counted}`
}

/** Asks about a line that settles more than is owed, or pays for more pieces than were delivered. */
function moreThanLeft(voucher: Voucher, item: Doc, lineAfter: Doc, stored: Doc = {}) {
  const leftNow = voucher.due && leftOf(item, voucher.due)
  // for example, a delivery has no quantity until its pieces are counted
  if (!isNumeric(leftNow)) return ''
  const settles = toNumber(amountSettledBy(voucher, lineAfter))
  const settledBefore = isPosted(stored) ? toNumber(amountSettledBy(voucher, stored)) : 0
  // what this line settled at its last save is already deducted from the item's `rest`, so it is added again
  const left = sum(leftNow, hasRest(item) ? settledBefore : 0)
  const sign = Math.sign(settles)
  const isMore = settles * sign > settledBefore * sign && settles * sign > left * sign && left * sign >= 0
  return isMore ? `是${plain(settles)}，未结的只有${plain(left)}${whichRecord(item)}` : ''
}

/** Asks about an advance that was typed without a minus: it would be added to the worker's pay, and not deducted. */
function addedForDeducted({ lineColumns }: Voucher, lineAfter: Doc, stored: Doc = {}) {
  const isAdded = ({ id, deducts }: Column) =>
    deducts && toNumber(lineAfter[id]) > 0 && toNumber(lineAfter[id]) !== toNumber(stored[id])
  const column = lineColumns.find(isAdded)
  if (!column) return ''
  const count = plain(lineAfter[column.id])
  return `${shortText(lineAfter.name)}的${column.title}${count}会加进工资，扣除请填-${count}`
}

const hasRest = ({ rest }: Doc) => rest !== undefined && rest !== null

function slipsInSums({ columns, due }: Voucher, { record, recordBefore, hasNoLines }: Saving): string[] {
  const titleOf = (field: string) => columns.find(({ id }) => id === field)?.title ?? ''
  const { amount, discount, dueAmount } = record
  const isNew = ['amount', 'discount'].some((field) => toNumber(recordBefore?.[field]) !== toNumber(record[field]))
  return [
    ...(isNew && toNumber(discount) > Math.max(toNumber(amount), 0)
      ? [
          `${titleOf('discount')}${plain(discount)}大于${titleOf('amount')}${plain(amount)}，${titleOf('dueAmount')}是${plain(dueAmount)}`,
        ]
      : []),
    ...(due && hasNoLines && !toNumber(dueAmount) ? [`没有明细，${titleOf('dueAmount')}是0`] : []),
  ]
}
