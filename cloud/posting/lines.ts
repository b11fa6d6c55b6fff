/** Compares the lines on a voucher's form with the stored lines, and finds what a save must store and delete. */
import { isNumeric, toNumber } from '#model/amount.ts'
import { areGoods, hasQuantities, isRecord, postedLines, SAVE_KEY } from '#model/posting.ts'
import { RECORD_KEY, type Doc, type Filter } from '#model/request.ts'
import { articleWords, CALLED_KEY, LINE_KEY, SOLD_KEY } from '#model/voucher.ts'
import { newId } from '#cloud/store/ids.ts'
import type { Clerk } from './clerk.ts'
import { fieldsOf, madeAt } from './fields.ts'
import type { Voucher } from './vouchers.ts'

export interface Line {
  sent: Doc
  stored?: Doc
  /** The id of the record that the line names, such as goods or a debt; empty if the user has only typed a text. */
  itemId: string
}

const idOf = (reference: unknown): string => {
  const id = isRecord(reference) ? reference._id : reference
  return typeof id === 'string' ? id : ''
}

/** Finds the stored lines by id, or by the form's keys: after a lost answer the form doesn't know their ids. */
export function matchLines(sent: Doc[], stored: Doc[]): Line[] {
  const byKey = new Map(
    stored.flatMap((line) => [line._id, line[LINE_KEY]].filter(Boolean).map((key) => [key, line] as const)),
  )
  return sent.map((line) => {
    const found = byKey.get(line._id || line[RECORD_KEY])
    // a line that is sent without goods keeps its stored goods: the form sends none if the user may not see them
    return { sent: line, stored: found, itemId: idOf(line.productId) || idOf(found?.productId) }
  })
}

interface Removal {
  uid: string
  /** Keys of saves whose answers came late: the form doesn't know the ids of the lines that these saves have stored. */
  lateKeys: unknown[]
  removedIds: unknown[]
}

/**
 * Returns the stored lines that the user has removed from the form. If the form knows their ids, it sends them as
 * `removedIds`. Lines from the saves in `lateKeys` count as removed if they are not on the form.
 */
export function removedLinesOf(lines: Line[], stored: Doc[], { uid, lateKeys, removedIds }: Removal): Doc[] {
  const [removedSet, storedOnForm] = [new Set(removedIds), new Set(lines.map((line) => line.stored))]
  const isGone = (one: Doc) => removedSet.has(one._id) || (one.uid === uid && lateKeys.includes(one[SAVE_KEY]))
  return stored.filter((one) => !storedOnForm.has(one) && isGone(one))
}

/**
 * Finds lines of these companies, or of no company. A stranger can write the ids of a company's records into lines of
 * his own: these must not count.
 */
export const ofCompanies = (...gids: string[]): Filter => ({ gid: { $in: [...new Set(gids), '', null] } })

/** A posted line has moved a stock by its `oldQuantity`, or settled a debt. The next save books the difference. */
export const isPosted = ({ oldQuantity }: Doc) => isNumeric(oldQuantity)

export const withItemIds = (lines: Line[]): Doc[] =>
  lines.map(({ sent, itemId }) => ({ ...sent, productId: itemId && { _id: itemId } }))

/** How many lines move stock or settle debts: all above the first line that names no goods and no debt. */
export const countPosted = (lines: Line[], { lineColumns }: Voucher) =>
  hasQuantities(lineColumns) ? postedLines(withItemIds(lines)).length : 0

/** The name and size that the form has shown for the goods or the person on the line. */
function nameOnForm({ name, [CALLED_KEY]: called }: Doc): Doc {
  const words = !name && isRecord(called) ? called : {}
  return Object.fromEntries(['name', 'size'].flatMap((field) => (words[field] ? [[field, String(words[field])]] : [])))
}

/** A line stores the name and size that its goods had at the sale, unless they have more characters than this. */
const LONGEST_WORDS = 1000

function wordsOf(articles: Map<string, Doc>) {
  const words = [...articles].map(([id, article]) => [id, articleWords(article)] as const)
  return new Map(words.filter(([, one]) => JSON.stringify(one).length <= LONGEST_WORDS))
}

interface Place {
  sid: string
  saveKey: string
  clerk: Clerk
  items: Map<string, Doc>
}

export function linesToStore(lines: Line[], voucher: Voucher, { sid, saveKey, clerk, items }: Place) {
  const { lineColumns } = voucher
  const postedCount = countPosted(lines, voucher)
  // pay lines keep the person's name in a hidden column, for readers who may not look at the staff
  const keepsName = lineColumns.some(({ id, hidden }) => id === 'name' && hidden)
  const words = areGoods(lineColumns) ? wordsOf(items) : undefined
  // forms load the lines in the order of their times: each new one gets a later time than the line before it
  let latest = 0
  return lines.map(({ sent, stored, itemId: productId }, at): Doc => {
    const isGone = productId !== '' && hasQuantities(lineColumns) && !items.has(productId)
    const wordsWhenSold = stored?.productId === productId && stored[SOLD_KEY]
    const fields = {
      ...fieldsOf(sent, lineColumns),
      ...((isGone || keepsName) && nameOnForm(sent)),
      ...(words && { [SOLD_KEY]: wordsWhenSold || words.get(productId) || '' }),
      productId,
      sid,
    }
    // A line without goods, such as freight, keeps all lines below it from changing the stock. Pieces that these
    // lines took earlier stay taken. But if the user has now chosen different goods for a line, its old pieces go back.
    const isExchanged = stored && isPosted(stored) && stored.productId !== productId
    const { quantity: counts } = { ...stored, ...fields } as Doc
    const quantity = at < postedCount ? { oldQuantity: toNumber(counts) } : isExchanged ? { oldQuantity: '' } : {}
    if (stored) {
      latest = Math.max(latest, toNumber(stored.register_date))
      return { ...stored, ...fields, register_date: stored.register_date, ...quantity }
    }
    latest = Math.max(latest + 1, toNumber(madeAt(sent.register_date)))
    const { uid, gid, address } = clerk
    const keys = { _id: newId(), [LINE_KEY]: sent[RECORD_KEY] ?? '', [SAVE_KEY]: saveKey }
    const ownerAndTime = { uid, gid, register_ip: address, register_date: latest, up_time: sent.up_time || latest }
    return { ...fields, ...ownerAndTime, ...keys, ...quantity }
  })
}
