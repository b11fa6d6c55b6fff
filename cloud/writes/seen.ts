/** What is typed in place of a value that has moved since would undo what others have done. */
import { placesOf } from '#app/tables.ts'
import { toNumber } from '#model/amount.ts'
import { SEEN_FIELDS, type Filter } from '#model/request.ts'
import { lockRows, Refusal } from '#cloud/store/index.ts'
import { contentOf } from './ordinary.ts'
import type { Write } from '#cloud/caller/writer.ts'

export async function refuseUnseen({ db, datar: { tbname, matchObj = {}, contentObj } }: Write, rows: Filter) {
  const seen: unknown = contentOf(contentObj)[SEEN_FIELDS]
  if (!seen || typeof matchObj._id !== 'string') return
  const moving = placesOf(tbname).flatMap(({ data }) => data.tb_options?.columns.filter(({ moves }) => moves) ?? [])
  const column = moving.find(({ id }) => id in contentOf(seen))
  // The filter joins `rows` to the request's own match, so a record outside `rows` is not found,
  // and no refusal tells its present value.
  const [record] = column ? await lockRows(db, tbname, { $and: [matchObj, rows] }) : []
  if (!column || !record) return
  // Both values become numbers before they are compared. So '100' from a form equals a stored 100
  // and passes, while 100 against a stored 95 is refused.
  const [before, now] = [contentOf(seen)[column.id], record[column.id]].map(toNumber)
  if (before !== now) throw new Refusal(`${column.title}已由${before}变为${now}，请核对`, 409, [String(now)])
}
