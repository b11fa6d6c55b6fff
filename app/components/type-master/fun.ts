/** Attendance and pay, as the server works them out for the attendance form, the pay form and the home tab. */
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { request } from '#app/common/request/request.ts'
import { emit } from '#app/kit/bus.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'

/**
 * A line for each worker with punches in the month of `salaryDate`. `msg` says what the user has to check, or why there
 * are no lines.
 */
export async function getAttData(salaryDate: number): Promise<{ lines: Doc[]; msg: string }> {
  const { lines, msg } = await callServer<{ lines: Doc[]; msg: string }>('getAttData', { salaryDate })
  console.debug('当月考勤数据: ', lines)
  // no page listens yet to the events of this file
  emit('attData', lines.length > 0 && lines)
  return { lines, msg }
}

/** The pay of the staff in the month of `salaryDate`. `msg` says what to check or, without `lines`, what is missing. */
export async function salary(salaryDate: number): Promise<{ lines?: Doc[]; msg?: string }> {
  const answer = await callServer<{ lines?: Doc[]; msg?: string }>('salary', { salaryDate })
  if (answer.lines) emit('salary', { detail: answer.lines })
  return answer
}

/** The pay that the user can expect, or was paid, for a period. Returns undefined if he is not on the staff. */
export async function getPredict(startDate: number, endDate: number): Promise<Doc | undefined> {
  const { line } = await callServer<{ line?: Doc }>('getPredict', { startDate, endDate })
  emit('salary', { detail: line ? [line] : [] })
  return line
}

async function callServer<Answer>(name: string, payload: object): Promise<Answer> {
  if (!(await request())) throw NOTHING_TO_TELL
  try {
    return await call<Answer>(name, { gid: da.gid, ...payload })
  } catch (error) {
    toast((error as Error).message)
    throw NOTHING_TO_TELL
  }
}
