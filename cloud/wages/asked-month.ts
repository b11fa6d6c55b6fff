/** The company and month for which a user asks for attendance or pay lines. */
import type { Call } from '#cloud/call.ts'
import { Refusal } from '#cloud/store/index.ts'
import { clerkFor } from '#cloud/writes/clerk.ts'

/** The user needs the right to add attendance sheets or pay runs, but no right to look at the staff. */
export async function askedMonth(tbname: string, call: Call): Promise<{ gid: string; date: number }> {
  const { gid, salaryDate } = call.body
  await clerkFor(call.db, call, typeof gid === 'string' ? gid : '').requireRight('add', tbname)
  return { gid, date: timeFrom(salaryDate) }
}

export function timeFrom(value: unknown): number {
  const time = Number(value)
  if (!Number.isInteger(time) || Math.abs(time) > 1e14) throw new Refusal('日期错误', 400)
  return time
}
