/** The lines of attendance sheets and pay runs, and what a single person may expect. */
import { placeOf } from '#app/tables.ts'
import { attendanceLine, monthOf, type Period } from '#model/attendance.ts'
import { now } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'
import { jobNumberOf } from '#model/numbers.ts'
import { HOLIDAY, payLine, payRun, prediction, type Earned } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { ofMonth } from '#cloud/posting/once.ts'
import { wages } from '#cloud/posting/settled.ts'
import { each, find, type Database } from '#cloud/store/index.ts'
import { pieceWorkOf, punchesOf, seenAround, staffOf } from './facts.ts'

/**
 * One for each of the staff who has punches in the month of the sheet. A month that still goes on has no sheet. Where a
 * machine knows somebody by a number that none of the staff has, `msg` says so: he has no line, and may go unpaid.
 */
export async function attendanceLines(db: Database, gid: string, sheetDate: number): Promise<Required<PayLines>> {
  const month = monthOf(sheetDate)
  if (month.end > now()) return { lines: [], msg: '' }
  const punches = await punchesOf(db, gid, month)
  const members = await staffOf(db, gid)
  const lines = await each(
    members,
    (staff) => attendanceLine(shownOf(staff), punches.get(jobNumberOf(staff)) ?? [], shiftsFor(staff), month) ?? [],
  )
  const known = new Set(members.map(jobNumberOf))
  const isInMonth = (time: number) => time >= month.start && time < month.end
  const strangers = [...punches].flatMap(([number, times]) =>
    !known.has(number) && times.some(isInMonth) ? number : [],
  )
  return { lines: lines.flat(), msg: strangers.length ? `没有工号为${listed(strangers)}的员工，其考勤没有计入` : '' }
}

const MOST_LISTED = 10
const listed = (words: string[]) => words.slice(0, MOST_LISTED).join('、') + (words.length > MOST_LISTED ? '等' : '')

/** Those of his position, or those that the sheets have for everybody else. */
const shiftsFor = ({ att_fid }: Doc): Doc[] =>
  att_fid.length ? att_fid : (placeOf('T_attendance')!.data.attType ?? [])

export interface PayLines {
  /** Missing when there is nothing to make them of; `msg` says what is lacking, and who may be. */
  lines?: Doc[]
  msg?: string
}

/**
 * Somebody's attendance stands on the newest sheet of the month that has him, whatever its department: others may have
 * made one for their own people. Each line keeps its `basis`, by which other days are paid later on, whatever has become
 * of the wage scheme by then, and the name, for those who may not look at the staff.
 */
export async function payLines(db: Database, gid: string, payDate: number): Promise<PayLines> {
  const period = monthOf(payDate)
  const members = await staffOf(db, gid)
  if (!members.length) return { msg: '获取员工信息失败' }
  const attendance = await attendanceIn(db, gid, period)
  if (!attendance) return { msg: `获取考勤信息失败，请先完成${formatDate(period.start, 'YYYY-MM').data}的考勤核算` }
  const work = await pieceWorkOf(db, gid, period)
  const seen = await seenAround(db, gid, period, HOLIDAY)
  const lines = await each(members, (staff) => {
    const earned = {
      period,
      ...seen(staff),
      attendance: attendance.get(staff._id),
      work: work.by(staff),
      allWork: work.all,
    }
    const line = payLine(staff, earned, payRun)
    if (!line) return []
    const { bubbDays, minimum, lead } = line
    const { salary, minSalary } = staff.wage_fid ?? {}
    return {
      ...line,
      productId: shownOf(staff),
      name: staff.name,
      basis: { bubbDays, minimum, lead, salary, minSalary },
    }
  })
  const paid = new Set(lines.flat().map(({ productId }) => productId._id))
  const without = members.filter(({ _id, wage_fid }) => paid.has(_id) && !wage_fid)
  const unpaid = members.filter(({ _id }) => !paid.has(_id))
  const gone = await paidBefore(db, gid, period, unpaid)
  const msg = [
    without.length && `待遇未配置：${namesOf(without)}`,
    gone.length && `已离司且当月没有考勤，未列入：${namesOf(gone)}`,
  ]
  return { lines: lines.flat(), ...(msg.some(Boolean) && { msg: msg.filter(Boolean).join('\n') }) }
}

const namesOf = (people: Doc[]) => people.map(({ name }) => name).join('、')

/** Not everybody punches: whoever was paid for the month before may have worked in this one, too, before he left. */
async function paidBefore(db: Database, gid: string, { start }: Period, people: Doc[]): Promise<Doc[]> {
  const runs = people.length ? await ofMonth(db, wages, gid, start - 1) : []
  const sids = runs.map(({ _id }) => _id)
  const lines = sids.length ? await find(db, wages.lineTable, { gid, sid: { $in: sids }, amount: { $gt: 0 } }) : []
  const paid = new Set(lines.map(({ productId }) => productId))
  return people.filter(({ _id }) => paid.has(_id))
}

/** By the id of whose it is; nothing while the month has no sheet. */
async function attendanceIn(db: Database, gid: string, { start, end }: Period): Promise<Map<string, Doc> | undefined> {
  const sheets = await find(db, 'T_attendance', { gid, salaryDate: { $gte: start, $lt: end } })
  if (!sheets.length) return undefined
  const age = new Map(sheets.map(({ _id }, place) => [_id, place]))
  const lines = await find(db, 'T_attendanceDetail', { gid, sid: { $in: [...age.keys()] } })
  // the newest comes last, and stays
  lines.sort((a, b) => age.get(b.sid)! - age.get(a.sid)!)
  return new Map(lines.map((line) => [line.productId, line]))
}

/** What the user himself may expect for a period; nothing for somebody who is not on the staff. */
export async function predictedLine(db: Database, gid: string, uid: string, period: Period): Promise<Doc | undefined> {
  const [staff] = await staffOf(db, gid, { name_fid: uid })
  if (!staff) return undefined
  const punches = (await punchesOf(db, gid, period)).get(jobNumberOf(staff)) ?? []
  const work = await pieceWorkOf(db, gid, period)
  const attendance = attendanceLine(staff, punches, shiftsFor(staff), period) ?? false
  const seenBefore = punches.findLast((time) => time < period.start)
  const earned: Earned = { period, seenBefore, attendance, work: work.by(staff), allWork: work.all }
  const line = payLine(staff, earned, prediction)
  return line && { ...line, productId: shownOf(staff) }
}

/** What a line's card shows of a person. */
const shownOf = ({ _id, images, name, state, position, jobNum }: Doc): Doc => ({
  _id,
  images,
  name,
  state,
  position,
  jobNum,
})
