/** When most people of a shift come late or leave early, the hours of the shift are wrong, and not the people. */
import type { Entry } from '#model/attendance.ts'
import type { Doc } from '#model/request.ts'

/** On a few days of a month most people may be late for another reason, such as snow. */
const RARE_DAYS = 2

/** The sheet judges all days by a shift's present hours. So this also warns if a user has changed the hours since. */
export function wrongHours(lines: { line: Doc; shiftsOfPosition: Doc[] }[]): string[] {
  /** For each shift and day of the month: how many people did not keep the hours, minus how many did. */
  const misfits = new Map<string, number[]>()
  for (const { line, shiftsOfPosition } of lines) {
    const shifts = shiftsOfPosition.length
      ? `“${shiftsOfPosition.map(({ name }) => name).join('、')}”`
      : '默认班次（职位未设置班次）'
    const days = misfits.get(shifts) ?? Array<number>(32).fill(0)
    misfits.set(shifts, days)
    for (const entries of Object.values<Entry[]>(line.attData)) {
      const isWrong = entries.some((one) => (one.start && one.lateMinute) || (one.end && one.earlyMinute))
      days[entries[0]!.day]! += isWrong || entries.every(({ lackDuty }) => lackDuty) ? 1 : -1
    }
  }
  return [...misfits].flatMap(([shifts, days]) => {
    const wrong = days.flatMap((more, day) => (more > 1 ? day : []))
    if (wrong.length <= RARE_DAYS) return []
    return `${shifts}在${wrong[0]}日至${wrong.at(-1)}日有${wrong.length}天多数人迟到、早退或缺勤，请核对班次时间`
  })
}
