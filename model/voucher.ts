/** How a form has a voucher saved: what it sends, and what it learns from the answer. */
import { isNamed, SEEN_KEY, worthOf } from './posting.ts'
import { RECORD_KEY, type Doc } from './request.ts'

/** One try to save what stands on a form. Sent again, it gets the first answer. */
export interface Save {
  saveKey: string
  /** The keys of earlier saves of this form whose answers never came. */
  tried: string[]
  /** What its user has agreed to after he was asked: the ids that the refusals before named. */
  agreed?: string[]
  /** The voucher with its lines; they name stored records by their ids. */
  record: Doc
}

export interface Saved {
  id: string
  /** The voucher's fields that are other than sent. */
  record: Doc
  /** The same of each line, in the order in which they were sent. */
  lines: Doc[]
  /** What else has happened, in words for people. */
  messages: string[]
}

/** The refusal that a form can mend by itself, by loading what stands there now. */
export const OVERTAKEN = '记录已被其他人修改，请重新载入后再保存！'

/** A form's field with the ids of stored lines that its user has taken away. */
export const REMOVED_KEY = 'removed_lines'

export const removedFrom = (record: Doc): unknown[] => (Array.isArray(record[REMOVED_KEY]) ? record[REMOVED_KEY] : [])

export const linesOf = (record: Doc): Doc[] => (Array.isArray(record.detail) ? record.detail : [])

/**
 * What is new on the form gets its key here at the latest, and keeps it until it is known to be stored. `last` is the
 * save whose answer never came: when nothing has changed since, it is sent once more.
 */
export function prepareSave(record: Doc, newKey: () => string, last?: Save): Save {
  const typed = linesOf(record).flatMap(({ productId }) => (isNamed(productId) ? productId : []))
  for (const one of [record, ...linesOf(record), ...typed]) if (!one._id) one[RECORD_KEY] ||= newKey()
  const lines = linesOf(record).map(sentLine)
  const content = JSON.stringify({ ...record, detail: Array.isArray(record.detail) ? lines : '' })
  if (last && JSON.stringify(last.record) === content) return last
  return { record: JSON.parse(content), saveKey: newKey(), tried: triedWith(last) }
}

/** The keys of all saves up to this one, of which none has been answered. */
export const triedWith = (last?: Save): string[] => (last ? [...last.tried, last.saveKey] : [])

/** A stored line's field that keeps the key which its form gave it. */
export const LINE_KEY = 'line_key'

/** A sent line's field: what its form calls the stored record that it names, which may be gone when it arrives. */
export const CALLED_KEY = 'called'

const calledOf = ({ name, brand, color, size }: Doc): Doc => ({
  name: [name, brand, color].filter(Boolean).join(''),
  size: size ?? '',
})

/** What is settled or paid is so at the amount that the user has seen. */
function sentLine(line: Doc): Doc {
  const { productId } = line
  if (!isNamed(productId) || !productId._id) return { ...line, productId: productId?._id || productId }
  const seen = worthOf(productId)
  const called = calledOf(productId)
  return {
    ...line,
    productId: productId._id,
    ...(seen !== undefined && { [SEEN_KEY]: seen }),
    ...(called.name && { [CALLED_KEY]: called }),
  }
}

/** Brings the form up to date; `lines` are those that were sent, whatever has become of the form's list since. */
export function learn(record: Doc, lines: Doc[], saved: Saved) {
  Object.assign(record, saved.record, { _id: saved.id })
  delete record[REMOVED_KEY]
  lines.forEach((line, at) => {
    const { productId, ...fields } = saved.lines[at] ?? {}
    Object.assign(line, fields)
    if (productId && isNamed(line.productId)) Object.assign(line.productId, productId)
  })
}
