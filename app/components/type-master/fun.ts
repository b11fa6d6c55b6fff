/** Asks the server to reckon wages and attendance. No page listens to the events yet. */
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { request } from '#app/common/request/request.ts'
import { emit } from '#app/kit/bus.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'

/** The attendance of all staff in the month of `salaryDate`. `msg` names workers whose attendance does not count. */
export async function getAttData(salaryDate: number): Promise<{ lines: Doc[]; msg: string }> {
  const { lines, msg } = await ask<{ lines: Doc[]; msg: string }>('getAttData', { salaryDate })
  // day by day, for a user who doubts a sum
  console.debug('当月考勤数据: ', lines)
  emit('attData', lines.length > 0 && lines)
  return { lines, msg }
}

/** What all staff are paid for the month of `salaryDate`. If it cannot be reckoned, `msg` says what is missing. */
export async function salary(salaryDate: number): Promise<{ lines?: Doc[]; msg?: string }> {
  const answer = await ask<{ lines?: Doc[]; msg?: string }>('salary', { salaryDate })
  if (answer.lines) emit('salary', { detail: answer.lines })
  return answer
}

/** The pay that the user may expect for a period. Nothing if he is not on the staff. */
export async function getPredict(startDate: number, endDate: number): Promise<Doc | undefined> {
  const { line } = await ask<{ line?: Doc }>('getPredict', { startDate, endDate })
  emit('salary', { detail: line ? [line] : [] })
  return line
}

/** Tells the user of a failure, and rejects with false, as every request does. */
async function ask<Answer>(name: string, payload: object): Promise<Answer> {
  if (!(await request())) throw false
  try {
    return await call<Answer>(name, { gid: da.gid, ...payload })
  } catch (error) {
    toast((error as Error).message)
    throw false
  }
}
