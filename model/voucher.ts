/** A form sends a voucher to be saved, and takes over the values of the server's answer. */
import { isRecord, SEEN_KEY, SEEN_REST, worthOf } from './posting.ts'
import { RECORD_KEY, type Doc } from './request.ts'

/** If a save comes twice with the same `saveKey`, the server stores it once, and gives the first answer again. */
export interface Save {
  saveKey: string
  /** Questions to which the user has said yes: their texts or, for a second pay run, the ids of the earlier runs. */
  agreed?: string[]
  /** Saves nothing, but asks for the lost answer to the last save. */
  asks?: boolean
  record: Doc
}

export interface Saved {
  id: string
  /** Only the fields that the server has stored with other values than the form has sent. */
  record: Doc
  /** For each line of the form, in the same order: the fields that the server has stored with other values. */
  lines: Doc[]
  /** Hints for the user, such as a colleague's invoice for the same sum. */
  messages: string[]
}

/** After this refusal the form loads what a colleague has saved meanwhile, and puts the user's own changes into it. */
export const OVERTAKEN = '记录已被其他人修改，请重新载入后再保存！'

/** Sent with a voucher: ids of stored lines that the user has deleted. */
export const REMOVED_KEY = 'removed_lines'

export const removedFrom = (record: Doc): unknown[] => (Array.isArray(record[REMOVED_KEY]) ? record[REMOVED_KEY] : [])

export const linesOf = (record: Doc): Doc[] => (Array.isArray(record.detail) ? record.detail : [])

/** New records and lines get keys, by which the server notices if they come twice. */
export function prepareSave(record: Doc, newKey: () => string): Save {
  const referred = linesOf(record).flatMap(({ productId }) => (isRecord(productId) ? productId : []))
  for (const one of [record, ...linesOf(record), ...referred]) if (!one._id) one[RECORD_KEY] ||= newKey()
  const detail = Array.isArray(record.detail) ? linesOf(record).map(sentLine) : ''
  return { record: JSON.parse(JSON.stringify({ ...record, detail })), saveKey: newKey() }
}

/** Stored with a line: the key that its form gave it. */
export const LINE_KEY = 'line_key'

/** Sent with a line: the name of its article. The line keeps it if a colleague has deleted the article. */
export const CALLED_KEY = 'called'

/** Stored with a line: name and measures of the article when it was sold or bought. The article may change later. */
export const SOLD_KEY = 'sold'

export const articleWords = ({ name = '', brand = '', size = '', height = '', color = '' }: Doc): Doc => ({
  name,
  brand,
  size,
  height,
  color,
})

export const withArticleAsSold = (line: Doc): Doc =>
  isRecord(line.productId) && isRecord(line[SOLD_KEY])
    ? { ...line, productId: { ...line.productId, ...line[SOLD_KEY] } }
    : line

export const calledOf = ({ name, brand, color, size }: Doc): Doc => ({
  name: [name, brand, color].filter(Boolean).join(''),
  size: size ?? '',
})

/**
 * Replaces the record to which the line refers, such as an article, with its id, its name, and the amounts that the
 * user has seen.
 */
function sentLine(line: Doc): Doc {
  const { productId } = line
  if (!isRecord(productId) || !productId._id) return line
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

/** Puts the answer into the form. `sent` is the form as the user saved it: what he has typed since then stays. */
export function bringUpToDate(record: Doc, sent: Doc, saved: Saved) {
  const formLines = new Map(linesOf(record).map((line) => [keyOf(line), line]))
  linesOf(sent).forEach((sentOne, at) => {
    const { productId, ...fields } = saved.lines[at] ?? {}
    const line = formLines.get(keyOf(sentOne))
    if (productId && isRecord(line?.productId) && keyOf(line.productId) === keyOf(sentOne.productId))
      Object.assign(line.productId, productId)
    if (line) setUnlessTyped(line, sentOne, fields)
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
