/** The staff's punches, and the attendance sheet of the last month. */
import { chinaParts, DAY } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { Books } from '../books.ts'
import type { Sheet } from '../sheet.ts'
import { ago, lastMonth, notAfterNow } from '../time.ts'

const SUNDAY = 0

/** How many minutes before the shift each worker comes, and how many days ago he was late or away. */
const habits: Record<string, { early: number; late?: number[]; away?: number[] }> = {
  周立夏: { early: 4 },
  林小满: { early: 12, late: [23] },
  许白露: { early: 7 },
  孟冬至: { early: 2, late: [5, 16, 31], away: [6, 38] },
  秦谷雨: { early: 15 },
  沈秋分: { early: 9, late: [27] },
  罗惊蛰: { early: 5, late: [12, 36], away: [19] },
}

const clock = (minutes: number) => `${Math.floor(minutes / 60)}:${minutes % 60}`

/** The minutes by which a worker's punches differ from day to day. */
const wobble = (day: number, name: string) => (day * 7 + name.charCodeAt(0)) % 5

function dayOf(name: string, day: number): number[] {
  const { early, late = [], away = [] } = habits[name]!
  if (chinaParts(ago(day)).weekday === SUNDAY || away.includes(day)) return []
  const came = 8 * 60 - early + wobble(day, name)
  const first = late.includes(day) ? 8 * 60 + 18 + wobble(day, name) : Math.min(came, 8 * 60)
  return [first, 12 * 60 + 2 + wobble(day, name), 13 * 60 + 50 + wobble(day, name), 18 * 60 + 3 + wobble(day, name)]
}

/** The demo has punches from the first day of the previous month until yesterday. */
const count = Math.round((ago(0, '0:00') - lastMonth().start) / DAY)
const daysAgo = Array.from({ length: count }, (_, at) => count - at)

export const punches = (books: Books): Sheet[] => {
  const rows = daysAgo.flatMap((day) =>
    Object.keys(habits).flatMap((name) =>
      dayOf(name, day).map((minutes) => {
        const { jobNum, _id } = books.get('T_staff', name)
        const attTime = ago(day, clock(minutes))
        return { jobNum, jobNum_fid: _id, name, attTime, machineName: '前台', machineNum: '1', register_date: attTime }
      }),
    ),
  )
  return [{ tbname: 'T_attData', rows }]
}

export async function attendance({ owner, gid }: Books): Promise<Sheet[]> {
  const { start: salaryDate, end, name } = lastMonth()
  const { lines } = await owner.call<{ lines: Doc[] }>('getAttData', { gid, salaryDate })
  const detail = lines.map((line) => ({ ...line, productId: line.name }))
  const made = { names: `${name}考勤`, register_date: notAfterNow(end + 9 * 3600_000) }
  return [{ tbname: 'T_attendance', rows: [{ supplier: '总经办', salaryDate, ...made, detail }] }]
}
