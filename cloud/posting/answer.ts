/** The answer to a save has only fields that differ from the form: what the user types meanwhile stays on it. */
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
  /** The goods, debts or jobs that the lines name, by their ids. */
  named: Map<string, Doc>
  messages?: string[]
}

export function answerFor({ sent, voucher, lines, linesAfter, named, messages = [] }: Outcome): Saved {
  const { detail: _, ...record } = voucher
  const learnt = lines.map(({ sent: line, named: id }, at) => {
    const { productId: _, ...fields } = linesAfter[at] ?? {}
    const { existCount, used, rest } = named.get(id) ?? {}
    const productId = { _id: id, existCount, used, rest, ...fields[SOLD_KEY] }
    return { ...differences(fields, line), ...(named.has(id) && { productId }) }
  })
  // each line repeats the texts of its article: with thousands of lines the answer could get too large
  refuseHuge(learnt)
  return {
    id: voucher._id,
    record: differences({ ...record, [SAVE_KEY]: sent.saveKey }, sent.record),
    lines: learnt,
    messages,
  }
}

const differences = (stored: Doc, sent: Doc): Doc =>
  Object.fromEntries(
    Object.entries(stored).filter(([field, value]) => JSON.stringify(value) !== JSON.stringify(sent[field])),
  )
