/** The server asks a user before he overwrites an amount that a colleague has changed since the form was opened. */
import { allColumns } from '#app/tables.ts'
import { plain, toNumber } from '#model/amount.ts'
import { SEEN_FIELDS, type Filter } from '#model/request.ts'
import { isAmount } from '#cloud/posting/fields.ts'
import { lockRows, Refusal } from '#cloud/store/index.ts'
import { contentOf } from './ordinary.ts'
import type { Write } from '#cloud/caller/writer.ts'

/** The refusal contains the stored amounts. If the user saves anyway, the app says that he has seen them. */
export async function refuseOverwriting({ db, datar: { tbname, matchObj = {}, contentObj } }: Write, writable: Filter) {
  const columns = allColumns(tbname).filter(isAmount)
  const titles = new Map(columns.map(({ id, title }) => [id, title]))
  const content = contentOf(contentObj)
  const seenAmounts = Object.entries(contentOf(content[SEEN_FIELDS] ?? {})).filter(([id]) => titles.has(id))
  if (!seenAmounts.length || typeof matchObj._id !== 'string') return
  const [record] = await lockRows(db, tbname, { $and: [matchObj, writable] })
  if (!record) return
  // an amount that is already stored is no conflict: a form may repeat its save
  const isKnown = ([id, before]: [string, unknown]) =>
    [before, content[id]].some((one) => toNumber(one) === toNumber(record[id]))
  const changedAmounts = seenAmounts.filter((one) => !isKnown(one))
  if (!changedAmounts.length) return
  const messages = changedAmounts.map(
    ([id, before]) => `${titles.get(id)}已由${plain(before)}变为${plain(record[id])}，请核对`,
  )
  throw new Refusal(
    messages.join('\n'),
    409,
    seenAmounts.map(([id]) => plain(record[id])),
  )
}
