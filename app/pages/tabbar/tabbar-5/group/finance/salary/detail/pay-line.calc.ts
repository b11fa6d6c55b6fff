import { money, toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'

const MONTH = 30

/** What the fixed and the guaranteed pay of a month come to for the days that were worked. */
export function proRata(line: Doc, { salary, minSalary }: Doc): Doc {
  const days = Math.min(toNumber(line.bubbDays), MONTH)
  return { minimum: (toNumber(minSalary) * days) / MONTH, lead: (toNumber(salary) * days) / MONTH }
}

/** What is earned counts up to the guaranteed pay; benefits, advances and the like come on top, with their sign. */
export function payable({ lead, count, times, sales, after, subsidy, minimum, ...line }: Doc): number {
  const earned = Math.max(money(lead, count, times, sales, after, subsidy), toNumber(minimum))
  return money(earned, line.boon, line.lend, line.attendance, line.lastSurplus)
}
