/** The lines of a new pay run, for all staff. */
import type { Call } from '#cloud/call.ts'
import { monthFor } from '#cloud/wages/asked-month.ts'
import { payLines } from '#cloud/wages/lines.ts'

export default async function salary(call: Call) {
  const { gid, date } = await monthFor('T_salary', call)
  return payLines(call.db, gid, date)
}
