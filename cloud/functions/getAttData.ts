/** The app asks for the lines of a new attendance sheet: one for each person who has punches in that month. */
import type { Call } from '#cloud/call.ts'
import { askedMonth } from '#cloud/wages/asked-month.ts'
import { attendanceLines } from '#cloud/wages/lines.ts'

export default async function getAttData(call: Call) {
  const { gid, date } = await askedMonth('T_attendance', call)
  return attendanceLines(call.db, gid, date)
}
