import type { Period } from '#model/attendance.ts'
import { toNumber } from '#model/amount.ts'
import { SAVED_AT } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { find, sql, type Database } from '#cloud/store/index.ts'

/** A pay run takes each person's line from the month's attendance sheets: of several lines the one saved last. */
export async function linesOfSheets(db: Database, gid: string, { start, end }: Period) {
  const filter = { gid, salaryDate: { $gte: start, $lt: end } }
  const sheets = await find(db, 'T_attendance', filter, { fields: ['_id', 'register_date', SAVED_AT] })
  if (!sheets.length) return undefined
  const savedAt = (sheet: Doc) => toNumber(sheet[SAVED_AT] ?? sheet.register_date)
  const lines = new Map<string, Doc>()
  const oldestFirst = sheets.reverse().sort((a, b) => savedAt(a) - savedAt(b))
  for (const { _id } of oldestFirst) for (const line of await linesOn(db, gid, _id)) lines.set(line.productId, line)
  return lines
}

/** Reads the lines without the punches that they keep: pay needs only the days. */
const linesOn = (db: Database, gid: string, sid: string) =>
  db.query<Doc>(sql`
    select doc ->> 'productId' as "productId", doc -> 'bubbDays' as "bubbDays", doc -> 'goodDays' as "goodDays",
      case when jsonb_typeof(doc -> 'attData') = 'object'
        then (select jsonb_object_agg(day, '') from jsonb_object_keys(doc -> 'attData') as day) end as "attData"
    from "T_attendanceDetail" where gid = ${gid}::text and sid = ${sid}::text`)
