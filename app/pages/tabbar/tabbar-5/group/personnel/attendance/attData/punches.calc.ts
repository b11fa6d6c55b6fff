/** Reads the punches of the staff from the spreadsheet of an attendance machine. */
import { isNumeric } from '#model/amount.ts'
import { DAY } from '#model/clock.ts'
import { timeOf } from '#model/dates.ts'
import { jobNumberOf } from '#model/numbers.ts'
import type { Doc } from '#model/request.ts'
import { timeOfDays, type Titles } from '#app/common/sheet/readSheet.ts'

export const titles: Titles = {
  jobNum: ['工号', '员工工号', '考勤号码', '考勤号', '登记号码', '人员编号', '员工编号', '用户编号', '编号'],
  name: ['姓名', '员工姓名', '人员姓名', '用户姓名', '名字'],
  date: ['日期', '考勤日期', '打卡日期', '刷卡日期', '出勤日期'],
  // in a sheet with 打卡时间 and 考勤时间, only 打卡时间 holds punches: 考勤时间 tells when the shift begins
  came: ['日期时间', '打卡时间', '刷卡时间', '签到时间', '上班打卡时间', '出入时间', '考勤时间', '时间'],
  left: ['签退时间', '下班打卡时间'],
  machineName: ['机器名', '机器名称', '设备名称', '设备名', '考勤机'],
  machineNum: ['机器号', '设备号', '设备编号', '机号'],
}

/**
 * Returns each punch once. `notOnStaff` lists the people whose punches are left out. Either no worker matches, or
 * several workers have the same name, or the worker has no job number. `incompleteRows` are the rows with a time that
 * can't be read, and the rows with a time but without a worker or a day. For example, if a worker's name stands in merged
 * cells, only the first of their rows has it.
 */
export function punchesIn(rows: Doc[], staff: Doc[]) {
  const byNumber = new Map(staff.map((one) => [jobNumberOf(one), one]))
  const byName = new Map<string, Doc | undefined>()
  for (const one of staff) byName.set(nameOf(one), byName.has(nameOf(one)) ? undefined : one)
  const punches = new Map<string, Doc>()
  const notOnStaff = new Set<string>()
  const incompleteRows: number[] = []
  for (const [at, row] of rows.entries()) {
    const { name = '', machineName = '', machineNum = '' } = row
    const written = timesIn(row)
    const times = row.jobNum || name ? written.filter((time) => !Number.isNaN(time)) : []
    // `rows` begins with the second row of the sheet
    if (times.length < written.length) incompleteRows.push(at + 2)
    if (!times.length) continue
    const number = jobNumberOf(row)
    const person = number ? byNumber.get(number) : byName.get(nameOf(row))
    // some machines have their own number for each worker, which can be the same as a colleague's job number
    const isNameOfAnother = byName.has(nameOf(row)) && nameOf(person ?? {}) !== nameOf(row)
    if (!person?.jobNum || isNameOfAnother) {
      notOnStaff.add(`${row.jobNum ?? ''}${name}`)
      continue
    }
    const { _id, jobNum } = person
    for (const attTime of times)
      punches.set(`${_id} ${attTime}`, { jobNum, jobNum_fid: _id, name: person.name, attTime, machineName, machineNum })
  }
  return { punches: [...punches.values()], notOnStaff: [...notOnStaff], incompleteRows }
}

/** Users write 罗 军 so that short names look as wide as long ones. */
const nameOf = ({ name }: Doc) => String(name ?? '').replace(/\s/g, '')

/** Some machines write a row for each punch, others one for each day. Times that can't be read are NaN. */
function timesIn({ date, came, left }: Doc): number[] {
  const [day = NaN] = isNumeric(date) ? [timeOfDays(Math.floor(Number(date)))] : dayIn(date)
  const first = momentsIn(came, day)
  // a night shift ends on the next day: the worker comes at 22:00 and leaves at 6:00
  const last = momentsIn(left, day).map((time) => (time < first[0]! ? time + DAY : time))
  return [...first, ...last]
}

function momentsIn(cell: unknown, day: number): number[] {
  if (typeof cell === 'number') return [cell < 1 ? day + Math.round(cell * DAY) : timeOfDays(cell)]
  const [on = day] = dayIn(cell)
  const clocks = String(cell ?? '').matchAll(/(?:(下午|上午)\s*)?(\d{1,2})[:：](\d{2})(?::(\d{2}))?(?:\s*([AP]M))?/gi)
  return [...clocks].map(([, before, hour, minute, second = 0, half = before]) => {
    const hours = half ? (Number(hour) % 12) + (/下午|PM/i.test(half) ? 12 : 0) : Number(hour)
    return on + ((hours * 60 + Number(minute)) * 60 + Number(second)) * 1000
  })
}

function dayIn(cell: unknown): number[] {
  const [, year, month, day] = /(\d{4})[-/.年](\d{1,2})[-/.月](\d{1,2})/.exec(String(cell ?? '')) ?? []
  return year ? [timeOf(`${year}-${month}-${day} 0:00`)] : []
}
