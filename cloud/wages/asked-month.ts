/** What a request for lines names, and whether its sender may have them. */
import type { Call } from '#cloud/call.ts'
import { Refusal } from '#cloud/store/index.ts'
import { clerkFor } from '#cloud/writes/clerk.ts'

/** Whoever may add a record of the table gets its lines complete, whatever he may look at otherwise. */
export async function monthFor(tbname: string, call: Call): Promise<{ gid: string; date: number }> {
  const { gid, salaryDate } = call.body
  await clerkFor(call.db, call, typeof gid === 'string' ? gid : '').may('add', tbname)
  return { gid, date: timeFrom(salaryDate) }
}

/** A time that a calendar has. */
export function timeFrom(value: unknown): number {
  const time = Number(value)
  if (!Number.isInteger(time) || Math.abs(time) > 1e14) throw new Refusal('日期错误', 400)
  return time
}
