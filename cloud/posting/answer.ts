/** Makes the answer to a voucher's save. It has only the fields that differ from what the form has sent. */
import { SAVE_KEY } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { SOLD_KEY, type Save, type Saved } from '#model/voucher.ts'
import { refuseHuge } from '#cloud/store/index.ts'
import type { Line } from './lines.ts'

interface Outcome {
  sent: Save
  voucher: Doc
  lines: Line[]
  linesAfter: (Doc | undefined)[]
  /** The goods, debts or pieces that the lines name, by their ids. */
  items: Map<string, Doc>
  messages?: string[]
}

export function answerFor({ sent, voucher, lines, linesAfter, items, messages = [] }: Outcome): Saved {
  const { detail: _, ...record } = voucher
  const changedLines = lines.map(({ sent: line, itemId: id }, at) => {
    const { productId: _, ...fields } = linesAfter[at] ?? {}
    const { existCount, used, rest } = items.get(id) ?? {}
    const articleAsSold: Doc = fields[SOLD_KEY]
    const productId = { _id: id, existCount, used, rest, ...articleAsSold }
    return { ...differences(fields, line), ...(items.has(id) && { productId }) }
  })
  // each line repeats the texts of its article: if that makes the answer too large, the save is undone
  refuseHuge(changedLines)
  return {
    id: voucher._id,
    record: differences({ ...record, [SAVE_KEY]: sent.saveKey }, sent.record),
    lines: changedLines,
    messages,
  }
}

const differences = (stored: Doc, sent: Doc): Doc =>
  Object.fromEntries(
    Object.entries(stored).filter(([field, value]) => JSON.stringify(value) !== JSON.stringify(sent[field])),
  )
