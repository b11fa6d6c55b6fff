/** Whom a pay run may pay wrongly, or not at all: nobody finds that out among its lines. */
import { money, plain, sum, toNumber } from '#model/amount.ts'
import { daysOf, daysSeen, type Period } from '#model/attendance.ts'
import { DAY, startOfChinaDay } from '#model/clock.ts'
import { timeOf } from '#model/dates.ts'
import { daysEmployed, hasLeft, hiredAt, isInDoubt } from '#model/pay-days.ts'
import { commissionOf, payLine, payRun, type Earned } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { ofMonth } from '#cloud/posting/once.ts'
import { wages } from '#cloud/posting/settled.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { leaveOf, REFUSED } from './presence.ts'

export interface Settled {
  staff: Doc
  /** What he is paid by, with his line of the sheet as his attendance. */
  earned: Earned
  /** What his line would be today. */
  found?: Doc
  /** What he is paid; nothing for whom the run leaves out. */
  line?: Doc
}

interface Known {
  /** What people were paid for the month before, by their ids. */
  before: Map<string, Doc>
  /** What they were given in advance. */
  advances: Map<string, number>
  /** On which days they were on leave. */
  leave: Map<string, number[]>
  /** Where nobody punches, nobody is missed. */
  isCounted: boolean
}

/** Each kind with those whom it is about; a text stands behind the name. */
const kinds: [says: string, isAbout: (one: Settled, known: Known) => unknown][] = [
  ['待遇未配置', ({ staff, line }) => line && !staff.wage_fid],
  // not everybody punches: whoever was paid for the month before may have worked in this one, too, before he left
  [
    '已离司且当月没有考勤，未列入',
    ({ staff, line, found }, { before }) => !line && !found && before.get(staff._id)?.amount > 0,
  ],
  ['已离司且当月考勤没有核算，未列入', ({ line, earned, found }) => !line && !earned.attendance && found],
  ['考勤核算后又有补录，请重新核算', isOutdated],
  [
    '已离司，有长时间没有考勤或请假，请核对计薪天数',
    (one) =>
      one.line &&
      !isOutdated(one) &&
      isInDoubt(one.staff, one.earned) &&
      `${daysEmployed(one.staff, one.earned, payRun)}天`,
  ],
  ['当月没有考勤，仍按在职天数计薪', isMissed],
  ['请核对入职时间', (one) => isUnseen(one) && isNew(one) && paidByDays(one.staff.wage_fid)],
  ['固薪与上月不同，整月按新固薪计', (one, known) => changed('salary', one, known)],
  [
    '保底薪资与上月不同，整月按新保底薪资计',
    (one, known) => !changed('salary', one, known) && changed('minSalary', one, known),
  ],
  ['当月有预支工资，请在“预借”中扣除', ({ staff, line }, { advances }) => line && advances.get(staff._id)],
  ['其它待遇已过截止日期，仍在计算', hasExpired],
]

/** Empty when there is nobody to name. */
export async function notesOn(db: Database, gid: string, period: Period, settled: Settled[]): Promise<string> {
  const isCounted = settled.some(({ earned, found }) => earned.attendance || found)
  const unseen = isCounted ? settled.filter(isUnseen).map(({ staff }) => staff) : []
  const known = {
    before: await paidBefore(db, gid, period),
    advances: await advancesIn(db, gid, period),
    leave: await leaveOf(db, gid, unseen, period, { type: { $ne: TRIP } }),
    isCounted,
  }
  const called = callingOf(settled.map(({ staff }) => staff))
  const notes = kinds.flatMap(([says, isAbout]) => {
    const names = settled.flatMap((one) => {
      const why = isAbout(one, known)
      return why ? called(one.staff) + (typeof why === 'string' || typeof why === 'number' ? why : '') : []
    })
    return names.length ? `${says}：${names.join('、')}` : []
  })
  return notes.join('\n')
}

/** By the name, and where several have it by the number, too: the advance of one is not to be taken from another. */
function callingOf(people: Doc[]) {
  const namesakes = new Map<string, number>()
  for (const { name } of people) namesakes.set(name, (namesakes.get(name) ?? 0) + 1)
  return ({ name, jobNum }: Doc): string => (namesakes.get(name)! > 1 ? `${name}（工号${jobNum}）` : name)
}

/** What people have typed in place of punches stays as it is; so does what the punches of another number said. */
function isOutdated({ staff, earned, found, line }: Settled) {
  const { attendance: sheet, period } = earned
  const days = (one?: Doc) => (one ? daysSeen(one, period) : []).join()
  if (sheet) return found && days(sheet) && days(sheet) !== days(found)
  return line && found && payLine(staff, { ...earned, attendance: found }, payRun)!.amount !== line.amount
}

const isUnseen = ({ staff, earned, found, line }: Settled) => line && !hasLeft(staff) && !earned.attendance && !found

/** Whoever is paid by the piece alone need not be there. */
const paidByDays = ({ lead, minimum, salary, minSalary }: Doc = {}) => sum(lead, minimum, salary, minSalary) > 0

const LONG_LEAVE = '2'
/** Whoever is out on business asks as for leave, and works. */
const TRIP = '8'

/** Pay goes on during leave, which not every firm wants: so these are named, too. */
function isMissed(one: Settled, { isCounted, leave }: Known) {
  if (!isCounted || !isUnseen(one) || isNew(one) || !paidByDays(one.line)) return false
  const { staff, earned } = one
  const days = new Set(leave.get(staff._id))
  const isOnLeave = String(staff.state) === LONG_LEAVE || days.size > daysOf(earned.period).length / 2
  return isOnLeave ? '（请假）' : true
}

/** Whoever enters somebody late often leaves the day as it is. */
const isNew = ({ staff, earned: { period, seenBefore, seenAfter } }: Settled) =>
  startOfChinaDay(hiredAt(staff)) > period.start && !seenBefore && !seenAfter

/** Pay goes by the scheme of today; what was paid before keeps the one of its time. */
function changed(field: 'salary' | 'minSalary', { staff, line }: Settled, { before }: Known) {
  const { basis } = before.get(staff._id) ?? {}
  const [was, is] = [basis, staff.wage_fid].map((scheme) => toNumber(scheme?.[field])) as [number, number]
  if (!line || !basis || !staff.wage_fid || was === is) return false
  const counts = field === 'salary' || sum(line.lead, line.count, line.sales) < Math.max(was, is)
  return counts && `${plain(was)}→${plain(is)}`
}

function hasExpired({ staff, line, earned: { period } }: Settled) {
  const { name, endDate } = commissionOf(staff) ?? {}
  return line?.sales > 0 && startOfChinaDay(timeOf(endDate)) + DAY < period.end && `（${name}）`
}

/** By the newest pay run that has them. */
async function paidBefore(db: Database, gid: string, { start }: Period): Promise<Map<string, Doc>> {
  const sids = (await ofMonth(db, wages, gid, start - 1)).map(({ _id }) => _id)
  const fields = ['productId', 'amount', 'basis']
  const lines = sids.length ? await find(db, wages.lineTable, { gid, sid: { $in: sids } }, { fields }) : []
  return new Map(lines.reverse().map((line) => [line.productId, line]))
}

async function advancesIn(db: Database, gid: string, { start, end }: Period): Promise<Map<string, number>> {
  const filter = { gid, type: '预支工资', audit: { $ne: REFUSED } }
  const fields = ['supplier_fid', 'amount', 'startDate', 'register_date']
  const sums = new Map<string, number>()
  for (const { supplier_fid, amount, startDate, register_date } of await find(db, 'T_lendMoney', filter, { fields })) {
    const time = timeOf(startDate) || toNumber(register_date)
    if (time >= start && time < end) sums.set(supplier_fid, money(sums.get(supplier_fid), amount))
  }
  return sums
}
