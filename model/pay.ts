/** Reckons a worker's pay for a pay run or the home tab, from attendance, wage scheme and piece work. */
import { money, product, quotient, round, toNumber } from './amount.ts'
import { daysOf, type Period } from './attendance.ts'
import { paidDays, hasLeft, MONTH } from './pay-days.ts'
import type { Doc } from './request.ts'

const COMMISSION = '业务抽成'
/** Sales are estimated: the pay for piece work is about a quarter of the price of the goods. */
const COMMISSION_FACTOR = 4

export interface PayRule {
  /** The number of days that are paid to a worker who was there all the time. */
  days: (period: Period) => number
  mostDays: number
  rounded: (amount: number) => number
}

export const payRun: PayRule = { days: () => MONTH, mostDays: MONTH, rounded: (amount) => amount }

/** By this rule the home tab shows a worker the pay that he may expect: in whole yuan, for the days up to today. */
export const prediction: PayRule = {
  days: (period) => daysOf(period).length,
  mostDays: Infinity,
  rounded: (amount) => Math.ceil(round(amount, 6)),
}

export interface Earned {
  period: Period
  /** The worker's line of the attendance sheet, if any. On the home tab: one made from his punches, or false. */
  attendance?: Doc | false
  /** The day of the worker's last punch before the period, at most a year earlier. */
  seenBefore?: number
  /** The day of his first punch after the period, at most a month later. */
  seenAfter?: number
  /** Days on which the firm was closed, or he was on leave. */
  off?: number[]
  /** The pay for his piece work, and for that of all workers. */
  work: number
  allWork: number
}

/** Returns undefined for a worker who has left and earned nothing. `staff` includes his wage scheme and its items. */
export function payLine(staff: Doc, earned: Earned, rule: PayRule): Doc | undefined {
  const { attendance, work, allWork } = earned
  const days = paidDays(staff, earned, rule)
  if (hasLeft(staff) && !days && !work) return undefined
  // a worker who has left is still paid for his piece work, but has no share in later sales
  const hasShare = !hasLeft(staff) || days > 0
  const item = hasShare && commissionOf(staff)
  const line = {
    productId: staff,
    ...daysShown(attendance, days),
    minimum: rule.rounded(forDays(days, staff.wage_fid?.minSalary)),
    lead: rule.rounded(forDays(days, staff.wage_fid?.salary)),
    count: work,
    sales: item ? rule.rounded(money(product(product(COMMISSION_FACTOR, allWork, 8), item.unitPrice, 8))) : '',
  }
  return { ...line, amount: payable(line) }
}

export const commissionOf = ({ otherWage }: Doc): Doc | undefined =>
  otherWage?.find(({ name }: Doc) => name === COMMISSION)

function daysShown(attendance: Earned['attendance'], days: number) {
  // cards leave out the number 0, and show the text '0'
  if (attendance === false) return { bubbDays: '0', goodDays: '' }
  return { bubbDays: attendance ? attendance.bubbDays : days, goodDays: toNumber(attendance?.goodDays) || 1 }
}

const forDays = (days: number, monthly: unknown) => money(quotient(product(monthly, days, 8), MONTH, 8))

/** The fixed and the guaranteed pay for the days that the user types on a line, at most 30. */
export function proRata({ bubbDays }: Doc, { salary, minSalary }: Doc): Doc {
  const days = Math.min(toNumber(bubbDays), MONTH)
  return { minimum: forDays(days, minSalary), lead: forDays(days, salary) }
}

/** A worker gets at least the guaranteed pay. Benefits come on top. Advances are deducted: they are numbers below 0. */
export function payable({ lead, count, times, sales, after, subsidy, minimum, ...line }: Doc): number {
  const earned = Math.max(money(lead, count, times, sales, after, subsidy), toNumber(minimum))
  return money(earned, line.boon, line.lend, line.attendance, line.lastSurplus)
}
