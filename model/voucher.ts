/** How a form has a voucher saved: what it sends, and what it learns from the answer. */
import { isNamed, SEEN_KEY, SEEN_REST, worthOf } from './posting.ts'
import { RECORD_KEY, type Doc } from './request.ts'

/** A voucher as its form sends it. Sent twice with the same `saveKey`, it is stored once, and gets the first answer. */
export interface Save {
  saveKey: string
  /** What its user has agreed to after he was asked: the ids that the refusals before named. */
  agreed?: string[]
  /** The form saves nothing, but asks for the answer to its last save, which got lost. */
  asks?: boolean
  /** The voucher with its lines; they name stored records by their ids. */
  record: Doc
}

export interface Saved {
  id: string
  /** The voucher's fields that the server has stored otherwise than they were sent. */
  record: Doc
  /** The same for each line, in the order in which they were sent. */
  lines: Doc[]
  /** What the user should know of the save, such as a colleague's invoice for the same sum. */
  messages: string[]
}

/** A colleague has saved the voucher meanwhile: the form loads that version, and puts its user's changes onto it. */
export const OVERTAKEN = '记录已被其他人修改，请重新载入后再保存！'

/** A form's field with the ids of stored lines that its user has taken away. */
export const REMOVED_KEY = 'removed_lines'

export const removedFrom = (record: Doc): unknown[] => (Array.isArray(record[REMOVED_KEY]) ? record[REMOVED_KEY] : [])

export const linesOf = (record: Doc): Doc[] => (Array.isArray(record.detail) ? record.detail : [])

/** Makes what the form sends. New records and lines get keys, by which the server knows them if they come twice. */
export function prepareSave(record: Doc, newKey: () => string): Save {
  const typed = linesOf(record).flatMap(({ productId }) => (isNamed(productId) ? productId : []))
  for (const one of [record, ...linesOf(record), ...typed]) if (!one._id) one[RECORD_KEY] ||= newKey()
  const detail = Array.isArray(record.detail) ? linesOf(record).map(sentLine) : ''
  return { record: JSON.parse(JSON.stringify({ ...record, detail })), saveKey: newKey() }
}

/** A stored line's field that keeps the key which its form gave it. */
export const LINE_KEY = 'line_key'

/** A sent line's field: what its form calls the stored record that it names, which may be gone when it arrives. */
export const CALLED_KEY = 'called'

/** A stored line's field: what its article was called and measured when it was sold or bought. */
export const SOLD_KEY = 'sold'

export const articleWords = ({ name = '', brand = '', size = '', height = '', color = '' }: Doc): Doc => ({
  name,
  brand,
  size,
  height,
  color,
})

/** A line that shows its article as it was called and measured when it was sold; the article may have changed since. */
export const withArticleAsSold = (line: Doc): Doc =>
  isNamed(line.productId) && isNamed(line[SOLD_KEY])
    ? { ...line, productId: { ...line.productId, ...line[SOLD_KEY] } }
    : line

export const calledOf = ({ name, brand, color, size }: Doc): Doc => ({
  name: [name, brand, color].filter(Boolean).join(''),
  size: size ?? '',
})

/** A line names its record by the id, and tells the amount that its user has seen there: that is what he settles. */
function sentLine(line: Doc): Doc {
  const { productId } = line
  if (!isNamed(productId) || !productId._id) return { ...line, productId: productId?._id || productId }
  const seen = worthOf(productId)
  const called = calledOf(productId)
  return {
    ...line,
    productId: productId._id,
    ...(seen !== undefined && { [SEEN_KEY]: seen }),
    ...(productId.rest && { [SEEN_REST]: productId.rest }),
    ...(called.name && { [CALLED_KEY]: called }),
  }
}

const keyOf = (one: Doc) => one?._id || one?.[RECORD_KEY]

/** Brings the form up to date; `sent` is how it stood when it was saved. What its user has typed since stays. */
export function bringUpToDate(record: Doc, sent: Doc, saved: Saved) {
  const own = new Map(linesOf(record).map((line) => [keyOf(line), line]))
  linesOf(sent).forEach((line, at) => {
    const { productId, ...fields } = saved.lines[at] ?? {}
    const is = own.get(keyOf(line))
    if (productId && isNamed(is?.productId) && keyOf(is.productId) === keyOf(line.productId))
      Object.assign(is.productId, productId)
    if (is) setUnlessTyped(is, line, fields)
  })
  setUnlessTyped(record, sent, { ...saved.record, _id: saved.id })
  const removed = removedFrom(record).filter((_id) => !removedFrom(sent).includes(_id))
  if (removed.length) record[REMOVED_KEY] = removed
  else delete record[REMOVED_KEY]
}

const setUnlessTyped = (one: Doc, sent: Doc, stored: Doc) => {
  for (const [field, value] of Object.entries(stored))
    if (JSON.stringify(one[field]) === JSON.stringify(sent[field])) one[field] = value
}
