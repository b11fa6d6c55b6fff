/** Names people whom a new pay run perhaps pays wrongly, or leaves out: among many lines the user would miss them. */
import { money, plain, sum, toNumber } from '#model/amount.ts'
import { daysSeen, type Period } from '#model/attendance.ts'
import { DAY, startOfChinaDay } from '#model/clock.ts'
import { timeOf } from '#model/dates.ts'
import { hiredAt } from '#model/pay-days.ts'
import { commissionOf, payLine, payRun } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { payLinesOfMonth } from '#cloud/posting/pay-runs.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { daysInDoubt } from './days-in-doubt.ts'
import type { Earnings } from './lines.ts'
import { REFUSED } from './presence.ts'

/** A worker, what he has earned, and his line in the pay run, if the run pays him. */
export type Settled = Earnings & { line?: Doc }

export async function notesOnPayRun(db: Database, gid: string, period: Period, settled: Settled[]): Promise<string> {
  const paid = await payLinesOfMonth(db, gid, period.start - 1, {}, ['productId', 'amount', 'basis'])
  // if several of last month's pay runs have paid a person, his newest line counts
  const lastMonthLines = new Map(paid.reverse().map((line) => [line.productId, line]))
  const advances = await advancesIn(db, gid, period)
  const nameFor = nameWithNumber(settled.map(({ staff }) => staff))
  const notes: string[] = []
  /** Names each person for whom `remarkOn` returns true, a text or a sum. The text or sum stands behind his name. */
  const addNote = (says: string, remarkOn: (one: Settled) => unknown) => {
    const names = settled.flatMap((one) => {
      const remark = remarkOn(one)
      const isShown = typeof remark === 'string' || typeof remark === 'number'
      return remark ? nameFor(one.staff) + (isShown ? remark : '') : []
    })
    if (names.length) notes.push(`${says}：${names.join('、')}`)
  }
  addNote('待遇未配置', ({ staff, line }) => line && !staff.wage_fid)
  // a worker who has left and has no punches may still be owed pay if he was hired in the month of this pay run, or if
  // he was paid for the month before
  const wasHere = ({ staff }: Settled) => lastMonthLines.get(staff._id)?.amount > 0 || isIn(period, hiredAt(staff))
  addNote('已离司且当月没有考勤，未列入', (one) => !one.line && !one.punched && wasHere(one))
  addNote('已离司且当月考勤没有核算，未列入', ({ line, earned, punched }) => !line && !earned.attendance && punched)
  addNote('考勤核算后又有补录，请重新核算', isOutdated)
  addNote(
    '有考勤而应发为0，按时计薪的请填“计时”',
    ({ staff, line, punched }) => punched && staff.wage_fid && line?.amount === 0,
  )
  const changeIn = (field: string) => (one: Settled) => changeOf(field, one, lastMonthLines.get(one.staff._id)?.basis)
  addNote('固薪与上月不同，整月按新固薪计', changeIn('salary'))
  addNote('保底薪资与上月不同，整月按新保底薪资计', (one) => !changeIn('salary')(one) && changeIn('minSalary')(one))
  addNote('当月申请过预支工资，已发放的请在“预借”中扣除', ({ staff, line }) => line && advances.get(staff._id))
  addNote('其它待遇已过截止日期，仍在计算', hasExpired)
  const days = new Map((await daysInDoubt(db, gid, period, settled)).map(({ one, says }) => [one, says]))
  for (const says of new Set(days.values())) addNote(says, (one) => days.get(one) === says)
  return notes.join('\n')
}

const isIn = ({ start, end }: Period, time: number) => time >= start && time < end

/** People who share a name are told apart by their numbers: the advance of one must not be taken from another's pay. */
function nameWithNumber(people: Doc[]) {
  const namesakes = new Map<string, number>()
  for (const { name } of people) namesakes.set(name, (namesakes.get(name) ?? 0) + 1)
  return ({ name, jobNum }: Doc): string => (namesakes.get(name)! > 1 ? `${name}（工号${jobNum}）` : name)
}

/**
 * Whether punches were added after the attendance sheet was made. If the worker is not on the sheet, only punches that
 * would change his pay matter. False if a user has typed only the number of days into the sheet, which then lists no
 * days to compare.
 */
function isOutdated({ staff, earned, punched, line }: Settled) {
  const { attendance: sheet, period } = earned
  const days = (one?: Doc) => (one ? daysSeen(one, period) : []).join()
  if (sheet) return punched && days(sheet) && days(sheet) !== days(punched)
  return line && punched && payLine(staff, { ...earned, attendance: punched }, payRun)!.amount !== line.amount
}

/** The new pay run pays by today's wage scheme. `basis` holds the scheme by which last month's run has paid. */
function changeOf(field: string, { staff, line }: Settled, basis?: Doc) {
  const [oldPay, newPay] = [basis, staff.wage_fid].map((scheme) => toNumber(scheme?.[field])) as [number, number]
  if (!line || !basis || !staff.wage_fid || oldPay === newPay) return false
  // the guaranteed pay matters only to a person who has earned less than that
  const concernsHim = field === 'salary' || sum(line.lead, line.count, line.sales) < Math.max(oldPay, newPay)
  return concernsHim && `${plain(oldPay)}→${plain(newPay)}`
}

function hasExpired({ staff, line, earned: { period } }: Settled) {
  const { name, endDate } = commissionOf(staff) ?? {}
  return line?.sales > 0 && startOfChinaDay(timeOf(endDate)) + DAY < period.end && `（${name}）`
}

async function advancesIn(db: Database, gid: string, period: Period): Promise<Map<string, number>> {
  const filter = { gid, type: '预支工资', audit: { $ne: REFUSED } }
  const fields = ['supplier_fid', 'amount', 'startDate', 'register_date']
  const sums = new Map<string, number>()
  for (const { supplier_fid, amount, startDate, register_date } of await find(db, 'T_lendMoney', filter, { fields }))
    if (isIn(period, timeOf(startDate) || toNumber(register_date)))
      sums.set(supplier_fid, money(sums.get(supplier_fid), amount))
  return sums
}
