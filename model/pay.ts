/** From attendance, wage scheme and piece work to what somebody is paid. */
import { money, product, quotient, round, toNumber } from './amount.ts'
import { daysSeen, type Period } from './attendance.ts'
import { DAY, startOfChinaDay } from './clock.ts'
import { timeOf } from './dates.ts'
import type { Doc } from './request.ts'

/** Fixed and guaranteed pay are for so many days. */
const MONTH = 30

const LEFT = '3'
/** Of whom is seen again within so much time nobody says that he was gone. */
export const HOLIDAY = 10 * DAY
const COMMISSION = '业务抽成'
const COMMISSION_FACTOR = 4

export interface Policy {
  /** For how many days of the period somebody is paid who has been there all the time, and for how many at most. */
  days: (period: Period) => number
  most: number
  rounded: (amount: number) => number
}

const daysIn = (from: number, to: number) => Math.max(Math.ceil((to - from) / DAY), 0)

/** A month is a month, however many days it has. */
export const payRun: Policy = { days: () => MONTH, most: MONTH, rounded: (amount) => amount }

/** In whole yuan, for the days that have begun. */
export const prediction: Policy = {
  days: ({ start, end }) => daysIn(start, end),
  most: Infinity,
  rounded: (amount) => Math.ceil(round(amount, 6)),
}

export interface Earned {
  period: Period
  /** His line of the attendance sheet; undefined when the sheet has none of him, false when there is no sheet. */
  attendance?: Doc | false
  /** When he was seen last before the period, and first after it. */
  seenBefore?: number
  seenAfter?: number
  /** What his piece work comes to, and everybody's together. */
  work: number
  allWork: number
}

/** When somebody was hired: as people have entered it, else when they entered him. */
export const hiredAt = ({ up_time, register_date }: Doc): number => timeOf(up_time) || toNumber(register_date)

/** Nothing for somebody who has left and earned nothing since. `staff` brings his wage scheme and its items. */
export function payLine(staff: Doc, earned: Earned, policy: Policy): Doc | undefined {
  const { attendance, work, allWork } = earned
  const days = daysEmployed(staff, earned, policy)
  if (hasLeft(staff) && !days && !work) return undefined
  // piece work that is settled late is no share in what the others have made since
  const hasShare = !hasLeft(staff) || days > 0
  const item = hasShare && staff.otherWage?.find(({ name }: Doc) => name === COMMISSION)
  const line = {
    productId: staff,
    ...daysShown(attendance, days),
    minimum: policy.rounded(forDays(days, staff.wage_fid?.minSalary)),
    lead: policy.rounded(forDays(days, staff.wage_fid?.salary)),
    count: work,
    sales: item ? policy.rounded(money(product(product(COMMISSION_FACTOR, allWork, 8), item.unitPrice, 8))) : '',
  }
  return { ...line, amount: payable(line) }
}

const hasLeft = ({ state }: Doc) => String(state) === LEFT

function daysShown(attendance: Earned['attendance'], days: number) {
  // as a text it shows, where a number that is 0 would not
  if (attendance === false) return { bubbDays: '0', goodDays: '' }
  return { bubbDays: attendance ? attendance.bubbDays : days, goodDays: toNumber(attendance?.goodDays) || 1 }
}

/**
 * Whoever comes on the first day, at whatever hour, has been there all the time. Who was seen before he was entered was
 * there then, and who has left was there until he was seen last. A month may begin or end with a holiday.
 */
function daysEmployed(staff: Doc, earned: Earned, { days, most }: Policy) {
  const { period, attendance, seenBefore = -Infinity, seenAfter = Infinity } = earned
  const seen = attendance ? daysSeen(attendance, period) : undefined
  // what people have typed, or put right, says how many days, and not which
  const counted = attendance ? Math.min(toNumber(attendance.bubbDays), MONTH) : 0
  if (hasLeft(staff) && !seen) return counted
  const came = Math.min(startOfChinaDay(hiredAt(staff)), seen?.start ?? Infinity)
  const went = hasLeft(staff) ? seen!.end : period.end
  const since = came - seenBefore > HOLIDAY ? came : period.start
  const until = seenAfter - went > HOLIDAY ? went : period.end
  if (since <= period.start && until >= period.end) return days(period)
  return Math.max(Math.min(daysIn(Math.max(since, period.start), Math.min(until, period.end)), most), counted)
}

const forDays = (days: number, monthly: unknown) => money(quotient(product(monthly, days, 8), MONTH, 8))

/** What the fixed and the guaranteed pay of a month come to for the days that were worked. */
export function proRata({ bubbDays }: Doc, { salary, minSalary }: Doc): Doc {
  const days = Math.min(toNumber(bubbDays), MONTH)
  return { minimum: forDays(days, minSalary), lead: forDays(days, salary) }
}

/** What is earned counts up to the guaranteed pay; benefits, advances and the like come on top, with their sign. */
export function payable({ lead, count, times, sales, after, subsidy, minimum, ...line }: Doc): number {
  const earned = Math.max(money(lead, count, times, sales, after, subsidy), toNumber(minimum))
  return money(earned, line.boon, line.lend, line.attendance, line.lastSurplus)
}
