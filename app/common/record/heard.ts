import { numberingOf } from '#model/numbers.ts'
import type { Doc, ZsgcData } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { learn, type Saved } from '#model/voucher.ts'
import { modal, toast } from '#app/kit/dialogs.ts'

/** What a form learns from the answer to its save, and what its user has to hear of it; `sent` is how it stood then. */
export async function hear(columns: Column[], record: Doc, sent: Doc, saved: Saved) {
  const shown = { ...sent }
  learn(record, sent, saved)
  if (saved.messages.length) toast(saved.messages.join('\n'))
  await tellNumbers(columns, shown, saved.record)
}

/** The answer of the data function as that to a voucher's save would be. */
export const savedAlone = ({ _id }: Doc, { id = _id, data: [record = {}] = [] }: ZsgcData): Saved => ({
  id,
  record,
  lines: [],
  messages: [],
})

/** Says which numbers others were given meanwhile: the user may have written them down or told them to somebody. */
async function tellNumbers(columns: Column[], sent: Doc, stored: Doc) {
  const renumbered = columns.filter((column) => numberingOf(column) && sent[column.id] && column.id in stored)
  const changes = renumbered.map(({ id, title }) => `${title} ${sent[id]} 已被使用，改为 ${stored[id]}`)
  if (changes.length) await modal({ title: '提示', content: changes.join('\n'), showCancel: false })
}
