/** Makes the lines of a new attendance sheet or pay run, for all staff at once, when a user asks for them. */
import { placeOf } from '#app/tables.ts'
import { attendanceLine, monthOf, type Period } from '#model/attendance.ts'
import { now } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'
import { listed } from '#model/listed.ts'
import { jobNumberOf } from '#model/numbers.ts'
import { payLine, payRun } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { mapWithPauses, type Database } from '#cloud/store/index.ts'
import { pieceWorkOf, punchesAround, staffOf } from './records.ts'
import { warnAboutShifts } from './wrong-hours.ts'
import { notesOnPayRun } from './notes.ts'
import { presenceOf } from './presence.ts'
import { linesOfSheets } from './sheets.ts'

export interface Lines {
  /** Missing or empty if no lines can be made: `msg` then says why. Otherwise `msg` says what the user has to check. */
  lines?: Doc[]
  msg?: string
}

const nameOf = ({ start }: Period) => formatDate(start, 'YYYY-MM').data
const refusalBeforeEnd = (month: Period) => month.end > now() && `${nameOf(month)}还没有结束，下月起才能核算`

/** A line for each person with punches in the month. `msg` names unknown staff numbers, and shifts with wrong hours. */
export async function attendanceLines(db: Database, gid: string, sheetDate: number): Promise<Required<Lines>> {
  const month = monthOf(sheetDate)
  const refusal = refusalBeforeEnd(month)
  if (refusal) return { lines: [], msg: refusal }
  const punches = await punchesAround(db, gid, month)
  const members = await staffOf(db, gid)
  const results = await mapWithPauses(members, (staff) => ({
    line: attendanceOf(staff, punches, month),
    shiftsOfPosition: staff.att_fid,
  }))
  const people = results.flatMap(({ line, shiftsOfPosition }) => (line ? { line, shiftsOfPosition } : []))
  const staffNumbers = new Set(members.map(jobNumberOf))
  const isInMonth = (time: number) => time >= month.start && time < month.end
  const unknownNumbers = [...punches].flatMap(([number, times]) =>
    !staffNumbers.has(number) && times.some(isInMonth) ? number : [],
  )
  const noteOnNumbers = unknownNumbers.length ? [`没有工号为${listed(unknownNumbers)}的员工，其考勤没有计入`] : []
  return { lines: people.map(({ line }) => line), msg: [...noteOnNumbers, ...warnAboutShifts(people)].join('\n') }
}

const attendanceOf = (staff: Doc, punches: Map<string, number[]>, period: Period) =>
  attendanceLine(cardOf(staff), punches.get(jobNumberOf(staff)) ?? [], shiftsFor(staff), period)

const shiftsFor = ({ att_fid }: Doc): Doc[] =>
  att_fid.length ? att_fid : (placeOf('T_attendance')!.data.attType ?? [])

function withoutSheet(month: Period) {
  const refusal = refusalBeforeEnd(month)
  if (refusal) return `${refusal}。本月离司的现在就可结算：点⊕增加明细，选择他并填出勤天数`
  return `获取考勤信息失败，请先完成${nameOf(month)}的考勤核算。不用考勤机的，考勤没有明细也可保存`
}

/** Once there is an attendance sheet, a month can be paid before it is over. */
export async function payLines(db: Database, gid: string, payDate: number): Promise<Lines> {
  const period = monthOf(payDate)
  const members = await staffOf(db, gid)
  if (!members.length) return { msg: '获取员工信息失败' }
  const sheets = await linesOfSheets(db, gid, period)
  if (!sheets) return { msg: withoutSheet(period) }
  const earnings = await earningsOf(db, gid, period, members, sheets)
  const settled = await mapWithPauses(earnings, (one) => ({ ...one, line: payLine(one.staff, one.earned, payRun) }))
  const lines = settled.flatMap(({ staff, line }) => (line ? asStored(staff, line) : []))
  const msg = await notesOnPayRun(db, gid, period, settled)
  return { lines, ...(msg && { msg }) }
}

export type Earnings = Awaited<ReturnType<typeof earningsOf>>[number]

/** Returns each person's attendance and piece work. If there are no `sheets`, as on the home tab, the punches count. */
export async function earningsOf(db: Database, gid: string, period: Period, staff: Doc[], sheets?: Map<string, Doc>) {
  const punches = await punchesAround(db, gid, period)
  const work = await pieceWorkOf(db, gid, period)
  const all = await mapWithPauses(staff, (one) => {
    const punched = attendanceOf(one, punches, period)
    return { staff: one, punched, attendance: sheets ? sheets.get(one._id) : (punched ?? (false as const)) }
  })
  const presence = await presenceOf(db, gid, period, punches, all)
  return all.map(({ staff, punched, attendance }) => {
    const earned = { period, ...presence(staff), attendance, work: work.by(staff), allWork: work.all }
    return { staff, punched, earned }
  })
}

/** `basis` keeps today's wage scheme. If a user later corrects a line's days, the line is still paid by this scheme. */
function asStored(staff: Doc, line: Doc): Doc {
  const { bubbDays, minimum, lead } = line
  const { salary, minSalary } = staff.wage_fid ?? {}
  const basis = { bubbDays, minimum, lead, salary, minSalary }
  return { ...line, productId: cardOf(staff), name: staff.name, basis }
}

export const cardOf = ({ _id, images, name, state, position, jobNum }: Doc): Doc => ({
  _id,
  images,
  name,
  state,
  position,
  jobNum,
})
