/** Makes the lines of a new pay run. It leaves out only workers who have left and earned nothing in the month. */
import type { Call } from '#cloud/call.ts'
import { askedMonth } from '#cloud/wages/asked-month.ts'
import { payLines } from '#cloud/wages/lines.ts'

export default async function salary(call: Call) {
  const { gid, date } = await askedMonth('T_salary', call)
  return payLines(call.db, gid, date)
}
