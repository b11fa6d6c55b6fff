/** The lines of attendance sheets and pay runs, and what a single person may expect. */
import { placeOf } from '#app/tables.ts'
import { attendanceLine, monthOf, type Period } from '#model/attendance.ts'
import { now } from '#model/clock.ts'
import { payLine, payRun, prediction } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { each, find, findOne, type Database } from '#cloud/store/index.ts'
import { pieceWorkOf, punchesOf, staffOf } from './facts.ts'

/** One for each of the staff who has punches in the month of the sheet. A month that still goes on has no sheet. */
export async function attendanceLines(db: Database, gid: string, sheetDate: number): Promise<Doc[]> {
  const month = monthOf(sheetDate)
  if (month.end > now()) return []
  const punches = await punchesOf(db, gid, month)
  const { attType } = placeOf('T_attendance')!.data as { attType?: Doc[] }
  const lines = await each(await staffOf(db, gid), (staff) => {
    const shifts = staff.att_fid.length ? staff.att_fid : attType
    return attendanceLine(shownOf(staff), punches(staff), shifts, month) ?? []
  })
  return lines.flat()
}

export interface PayLines {
  /** Missing when there is nothing to make them of; `msg` says what. */
  lines?: Doc[]
  msg?: string
}

/**
 * The sheet made last for the month counts for everybody, whatever its department. Each line keeps its `basis`, by which
 * other days are paid later on, whatever has become of the wage scheme by then.
 */
export async function payLines(db: Database, gid: string, payDate: number): Promise<PayLines> {
  const period = monthOf(payDate)
  const members = await staffOf(db, gid)
  if (!members.length) return { msg: '获取员工信息失败' }
  const sheet = await findOne(db, 'T_attendance', { gid, salaryDate: { $gte: period.start, $lt: period.end } })
  if (!sheet) return { msg: '获取考勤信息失败' }
  const attendance = new Map(
    (await find(db, 'T_attendanceDetail', { gid, sid: sheet._id })).map((line) => [line.productId, line]),
  )
  const work = await pieceWorkOf(db, gid, period)
  const lines = await each(members, (staff) => {
    const earned = { period, attendance: attendance.get(staff._id), work: work.by(staff), allWork: work.all }
    const line = payLine(staff, earned, payRun)
    if (!line) return []
    const { bubbDays, minimum, lead } = line
    const { salary, minSalary } = staff.wage_fid ?? {}
    return { ...line, productId: shownOf(staff), basis: { bubbDays, minimum, lead, salary, minSalary } }
  })
  return { lines: lines.flat() }
}

/** What the user himself may expect for a period; nothing for somebody who is not on the staff. */
export async function predictedLine(db: Database, gid: string, uid: string, period: Period): Promise<Doc | undefined> {
  const [staff] = await staffOf(db, gid, { name_fid: uid })
  if (!staff) return undefined
  const punches = (await punchesOf(db, gid, period))(staff)
  const work = await pieceWorkOf(db, gid, period)
  const attendance = attendanceLine(staff, punches, staff.att_fid, period) ?? false
  const line = payLine(staff, { period, attendance, work: work.by(staff), allWork: work.all }, prediction)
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
