/** Shifts that do not fit the people who work by them: then it is not they who come late or leave early. */
import type { Entry } from '#model/attendance.ts'
import type { Doc } from '#model/request.ts'

/** Snow may keep everybody for so many days. */
const SELDOM = 2

/** A sheet judges all of its month by the hours that hold today. Each line comes with the shifts of his position. */
export function wrongHours(lines: { line: Doc; own: Doc[] }[]): string[] {
  /** By the shifts, and by the day: how many more people they do not fit than they do. */
  const misfits = new Map<string, number[]>()
  for (const { line, own } of lines) {
    const shifts = own.length ? `“${own.map(({ name }) => name).join('、')}”` : '默认班次（职位未设置班次）'
    const days = misfits.get(shifts) ?? Array<number>(32).fill(0)
    misfits.set(shifts, days)
    for (const entries of Object.values<Entry[]>(line.attData)) {
      const isWrong = entries.some((one) => (one.start && one.lateMinute) || (one.end && one.earlyMinute))
      days[entries[0]!.day]! += isWrong || entries.every(({ lackDuty }) => lackDuty) ? 1 : -1
    }
  }
  return [...misfits].flatMap(([shifts, days]) => {
    const wrong = days.flatMap((more, day) => (more > 1 ? day : []))
    if (wrong.length <= SELDOM) return []
    return `${shifts}在${wrong[0]}日至${wrong.at(-1)}日有${wrong.length}天多数人迟到、早退或缺勤，请核对班次时间`
  })
}
