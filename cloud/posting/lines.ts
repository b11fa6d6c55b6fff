/** A voucher's lines on the form beside those that are stored, and what each is stored as. */
import { isNumeric, toNumber } from '#model/amount.ts'
import { areGoods, hasQuantities, isNamed, postedLines, SAVE_KEY } from '#model/posting.ts'
import { RECORD_KEY, type Doc, type Filter } from '#model/request.ts'
import { articleWords, CALLED_KEY, LINE_KEY, SOLD_KEY } from '#model/voucher.ts'
import { newId } from '#cloud/store/ids.ts'
import type { Clerk } from './clerk.ts'
import { fieldsOf, madeAt } from './fields.ts'
import type { Voucher } from './vouchers.ts'

export interface Line {
  sent: Doc
  stored?: Doc
  /** The id of what the line names; empty for a free line. */
  named: string
}

const idOf = (reference: unknown): string => {
  const id = isNamed(reference) ? reference._id : reference
  return typeof id === 'string' ? id : ''
}

/** By the id, or by the key under which an earlier save stored a line whose answer never came. */
export function matchLines(sent: Doc[], stored: Doc[]): Line[] {
  const known = new Map(stored.flatMap((line) => [[line._id, line] as const, [line[LINE_KEY], line] as const]))
  return sent.map((line) => {
    const found = known.get(line._id || line[RECORD_KEY] || {})
    // who may not look at the goods gets lines without them, and must not wipe them out
    return { sent: line, stored: found, named: idOf(line.productId) || idOf(found?.productId) }
  })
}

interface Gone {
  /** Whose form it is: it tells of no saves but his. */
  uid: string
  /** The keys of the form's saves whose answers came late. */
  late: unknown[]
  /** The ids of lines that were taken away. */
  removed: unknown[]
}

/** Lines that such a save stored, or that the user has seen, and that are not on the form any more. */
export function droppedLines(lines: Line[], stored: Doc[], { uid, late, removed }: Gone): Doc[] {
  const [taken, kept] = [new Set(removed), new Set(lines.map((line) => line.stored))]
  const isGone = (one: Doc) => taken.has(one._id) || (one.uid === uid && late.includes(one[SAVE_KEY]))
  return stored.filter((one) => !kept.has(one) && isGone(one))
}

/** Another company may have written any id into lines of their own, and as many of them as they like. */
export const ofCompanies = (...gids: string[]): Filter => ({ gid: { $in: [...new Set(gids), '', null] } })

export const isPosted = ({ oldQuantity }: Doc) => isNumeric(oldQuantity)

/** Finds lines of which something was ever posted. */
export const POSTED = { oldQuantity: { $gte: -Number.MAX_SAFE_INTEGER } }

/** The lines as the checks want them. One whose goods are gone is still no free line, and ends nothing. */
export const withNamed = (lines: Line[]): Doc[] =>
  lines.map(({ sent, named }) => ({ ...sent, productId: named && { _id: named } }))

/** How many of the lines are posted: the others stand behind a free one. */
export const countPosted = (lines: Line[], { lineColumns }: Voucher) =>
  hasQuantities(lineColumns) ? postedLines(withNamed(lines)).length : 0

/** What was on a line that is gone by now goes on being called as on the form. */
function lastName({ name, [CALLED_KEY]: called }: Doc): Doc {
  const words = !name && isNamed(called) ? called : {}
  return Object.fromEntries(['name', 'size'].flatMap((field) => (words[field] ? [[field, String(words[field])]] : [])))
}

/** Thousands of lines may name one article: where its words are longer, its lines keep none, and show it as it is today. */
const LONGEST_WORDS = 1000

/** What each article is called today, by its id. */
function wordsOf(articles: Map<string, Doc>) {
  const words = [...articles].map(([id, article]) => [id, articleWords(article)] as const)
  return new Map(words.filter(([, one]) => JSON.stringify(one).length <= LONGEST_WORDS))
}

interface Place {
  sid: string
  saveKey: string
  clerk: Clerk
  named: Map<string, Doc>
}

/** The lines as they will be stored. What is posted of each stands in `oldQuantity`. */
export function storedLines(lines: Line[], voucher: Voucher, { sid, saveKey, clerk, named }: Place) {
  const { lineColumns } = voucher
  const posted = countPosted(lines, voucher)
  // a name that no form shows stands in for the card of somebody whom a reader may not look at
  const keepsName = lineColumns.some(({ id, hidden }) => id === 'name' && hidden)
  const words = areGoods(lineColumns) ? wordsOf(named) : undefined
  // lines come back in the order of their time
  let latest = 0
  return lines.map(({ sent, stored, named: productId }, at): Doc => {
    const isGone = productId !== '' && hasQuantities(lineColumns) && !named.has(productId)
    // an article goes on being called on its line as it was when it was sold
    const sold = stored?.productId === productId && stored[SOLD_KEY]
    const fields = {
      ...fieldsOf(sent, lineColumns),
      ...((isGone || keepsName) && lastName(sent)),
      ...(words && { [SOLD_KEY]: sold || words.get(productId) || '' }),
      productId,
      sid,
    }
    const isExchanged = stored && isPosted(stored) && stored.productId !== productId
    const { quantity: counts } = { ...stored, ...fields } as Doc
    const quantity = at < posted ? { oldQuantity: toNumber(counts) } : isExchanged ? { oldQuantity: '' } : {}
    if (stored) {
      latest = Math.max(latest, toNumber(stored.register_date))
      return { ...stored, ...fields, register_date: stored.register_date, ...quantity }
    }
    latest = Math.max(latest + 1, toNumber(madeAt(sent.register_date)))
    const { uid, gid, address } = clerk
    const keys = { _id: newId(), [LINE_KEY]: sent[RECORD_KEY] ?? '', [SAVE_KEY]: saveKey }
    const own = { uid, gid, register_ip: address, register_date: latest, up_time: sent.up_time || latest }
    return { ...fields, ...own, ...keys, ...quantity }
  })
}
