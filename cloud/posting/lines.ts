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
  /** As the form has sent it; `stored` is how it stood in the books before. */
  sent: Doc
  stored?: Doc
  /** The id of what the line names; empty for a free line. */
  named: string
}

const idOf = (reference: unknown): string => {
  const id = isNamed(reference) ? reference._id : reference
  return typeof id === 'string' ? id : ''
}

/** Finds stored lines by id, or by the key that the form gave them: after a lost answer it does not know the ids. */
export function matchLines(sent: Doc[], stored: Doc[]): Line[] {
  const known = new Map(stored.flatMap((line) => [[line._id, line] as const, [line[LINE_KEY], line] as const]))
  return sent.map((line) => {
    const found = known.get(line._id || line[RECORD_KEY] || {})
    // a user who may not look at the goods sends lines without them: the stored ones stay
    return { sent: line, stored: found, named: idOf(line.productId) || idOf(found?.productId) }
  })
}

interface Gone {
  /** The form's user: lines that a colleague has stored stay, also when the form sends their key. */
  uid: string
  /** The keys of the form's saves whose answers came late. */
  late: unknown[]
  removed: unknown[]
}

/** Stored lines that the user has removed: the form knows their ids, or the late-answered save that stored them. */
export function droppedLines(lines: Line[], stored: Doc[], { uid, late, removed }: Gone): Doc[] {
  const [taken, kept] = [new Set(removed), new Set(lines.map((line) => line.stored))]
  const isGone = (one: Doc) => taken.has(one._id) || (one.uid === uid && late.includes(one[SAVE_KEY]))
  return stored.filter((one) => !kept.has(one) && isGone(one))
}

/** Finds lines of these companies, or of none. Other companies may have written the same ids into lines of theirs. */
export const ofCompanies = (...gids: string[]): Filter => ({ gid: { $in: [...new Set(gids), '', null] } })

/** A line that has moved a stock or settled something keeps in `oldQuantity` by how much. */
export const isPosted = ({ oldQuantity }: Doc) => isNumeric(oldQuantity)

/** The same as a filter: `oldQuantity` is any number. */
export const POSTED = { oldQuantity: { $gte: -Number.MAX_SAFE_INTEGER } }

/** The lines as the form's checks expect them. A free line names nothing; deleted goods are still named by their id. */
export const withNamed = (lines: Line[]): Doc[] =>
  lines.map(({ sent, named }) => ({ ...sent, productId: named && { _id: named } }))

/** How many lines are posted: only those in front of the first free one are. */
export const countPosted = (lines: Line[], { lineColumns }: Voucher) =>
  hasQuantities(lineColumns) ? postedLines(withNamed(lines)).length : 0

/** A line whose goods were deleted keeps the name that its form has shown. */
function lastName({ name, [CALLED_KEY]: called }: Doc): Doc {
  const words = !name && isNamed(called) ? called : {}
  return Object.fromEntries(['name', 'size'].flatMap((field) => (words[field] ? [[field, String(words[field])]] : [])))
}

/** Each line keeps its article's name and measures. Where these are longer, it shows the article as it is today. */
const LONGEST_WORDS = 1000

function wordsOf(articles: Map<string, Doc>) {
  const words = [...articles].map(([id, article]) => [id, articleWords(article)] as const)
  return new Map(words.filter(([, one]) => JSON.stringify(one).length <= LONGEST_WORDS))
}

interface Place {
  /** The voucher's id. */
  sid: string
  saveKey: string
  clerk: Clerk
  named: Map<string, Doc>
}

/** The lines as they will be stored: `oldQuantity` is what has been posted of each. */
export function storedLines(lines: Line[], voucher: Voucher, { sid, saveKey, clerk, named }: Place) {
  const { lineColumns } = voucher
  const posted = countPosted(lines, voucher)
  // pay lines keep the person's name in a hidden column, for readers who may not look at the staff
  const keepsName = lineColumns.some(({ id, hidden }) => id === 'name' && hidden)
  const words = areGoods(lineColumns) ? wordsOf(named) : undefined
  // forms load the lines in the order of their times: each new one gets a later time than the line before it
  let latest = 0
  return lines.map(({ sent, stored, named: productId }, at): Doc => {
    const isGone = productId !== '' && hasQuantities(lineColumns) && !named.has(productId)
    // the line keeps what its article was called when it was sold
    const sold = stored?.productId === productId && stored[SOLD_KEY]
    const fields = {
      ...fieldsOf(sent, lineColumns),
      ...((isGone || keepsName) && lastName(sent)),
      ...(words && { [SOLD_KEY]: sold || words.get(productId) || '' }),
      productId,
      sid,
    }
    // behind a free line nothing is posted: what was posted before stays, unless the line names other goods now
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
