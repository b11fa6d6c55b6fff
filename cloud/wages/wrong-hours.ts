/** Warns about shifts whose hours are wrong: the attendance sheet would blame the people. */
import type { Entry } from '#model/attendance.ts'
import type { Doc } from '#model/request.ts'
import { unreadableHours } from '#model/shifts.ts'

/** On a few days of a month most people may be late for another reason, such as snow. */
const RARE_DAYS = 2

interface Person {
  line: Doc
  shiftsOfPosition: Doc[]
}

export const warnAboutShifts = (people: Person[]) => [...unreadable(people), ...unkept(people)]

const unreadable = (people: Person[]) => {
  const warnings = people.flatMap(({ shiftsOfPosition }) =>
    shiftsOfPosition.flatMap((shift) =>
      unreadableHours(shift).map((typed) => `“${shift.name}”的时间“${typed}”无法识别，请改成如 8:30`),
    ),
  )
  return [...new Set(warnings)]
}

/**
 * Finds shifts whose hours most people have not kept. The sheet judges the whole month by the hours that a shift has
 * now. So a change of these hours during the month can also lead to a warning.
 */
function unkept(people: Person[]): string[] {
  /** For each shift and day of the month: how many people did not keep the hours, minus how many did. */
  const misfits = new Map<string, number[]>()
  for (const { line, shiftsOfPosition } of people) {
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
