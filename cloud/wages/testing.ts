/** Test firms that have paid the wages of November. On January 4th, `december(35)`, they make December's pay run. */
import { chinaParts, chinaTime, turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { Office, type World } from '#cloud/posting/testing.ts'
import { insert } from '#cloud/store/index.ts'

/**
 * Days outside 1 to 31 run on into other months: `december(0)` is November 30th and dates the
 * earlier pay run, and `december(-400)` is a start more than a year back.
 */
export const december = (day: number, hour = 0, minute = 0) => chinaTime(2026, 12, day, hour, minute)
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at)
/**
 * Two punches a day, at 8:00 and at 12:00, so `punchesOn([1, 2])` gives four times.
 */
export const punchesOn = (days: number[]) => days.flatMap((day) => [december(day, 8), december(day, 12)])
export const days = (from: number, to: number) => punchesOn(range(from, to))
/** All days but Sundays, or only the given weekdays. */
export const workdays = (from: number, to: number, weekdays = [1, 2, 3, 4, 5, 6]) =>
  range(from, to).filter((day) => weekdays.includes(chinaParts(december(day)).weekday))
/**
 * The sheet and the pay run carry the same date, because a pay run finds its sheets by a
 * `salaryDate` within the month.
 */
const salaryDate = december(1)
export const job = (salary: number, otherWage?: Doc) => ({ salary, otherWage })
const maker = job(6000)

export interface Person {
  name: string
  job?: Doc
  since?: number
  left?: boolean
  isOnLongLeave?: boolean
  came?: number[]
  paidInNovember?: number
}

/**
 * Keeps the founders' names apart when one world gets several firms.
 */
let firms = 0
export async function firmOf(world: World, people: Person[]) {
  // December has to be over before the server settles it, so the clock is turned before anything
  // is asked.
  turnClock(december(35, 9))
  const boss = await world.person(`boss-${++firms}`)
  const gid = await world.foundCompany(boss, '纸鸢盒业')
  const office = new Office(world, boss, gid)
  const store = (tbname: string, ...records: Doc[]) =>
    insert(
      world.db,
      tbname,
      records.map((record) => ({ gid, ...record })),
    )
  // Ids contain the company's id, so that two firms with a worker of the same name do not clash in
  // one database.
  const idOf = (name: string) => `${gid}-${name}`
  await store('T_salary', { _id: idOf('november'), salaryDate: december(0) })
  for (const [at, person] of people.entries()) {
    const { name, job = maker, since = december(-400), left, isOnLongLeave, came = days(1, 31) } = person
    const _id = idOf(name)
    await store('T_wage', { _id, salary: job.salary, minSalary: 0 })
    if (job.otherWage) await store('T_otherWage', { _id, ...job.otherWage })
    if (job.otherWage) await store('T_wageDetail', { sid: _id, productId: _id })
    await store('T_position', { _id, wage_fid: _id })
    const jobNum = String(101 + at)
    // `left` wins over `isOnLongLeave` if a person has both.
    const state = left ? '3' : isOnLongLeave ? '2' : '1'
    await store('T_staff', { _id, name, jobNum, position_fid: _id, up_time: since, register_date: since, state })
    await store('T_attData', ...came.map((attTime) => ({ jobNum, attTime })))
    // A `paidInNovember` that differs from the salary of the job stands for a raise or a cut since
    // then.
    const salary = person.paidInNovember ?? job.salary
    const basis = { salary, minSalary: 0 }
    // Someone who started in December was not paid for November: `since: december(10)` gives no
    // line in that run.
    if (since < december(1))
      await store('T_salaryDetail', { sid: idOf('november'), productId: _id, amount: salary, basis })
  }
  const ask = async (name: string) => (await world.post(name, { gid, salaryDate }, boss.token)).body
  // Stores the server's own lines as the month's sheet, without the people whom `isOnSheet`
  // rejects. Call it before `settle`, since a pay run without a sheet gets only a message.
  const saveSheet = async (isOnSheet = (_: Doc) => true) => {
    const { lines } = await ask('getAttData')
    const detail = lines.filter(isOnSheet)
    const sheet = office.new({ supplier: '生产部', supplier_fid: 'makers', salaryDate, detail })
    await office.save('T_attendance', sheet)
    return sheet
  }
  // Only builds the pay run; unlike `saveSheet` it does not save it.
  const run = (detail: Doc[]) => office.new({ structure_fid: 'makers', salaryDate, amount: 1, dueAmount: 1, detail })
  return { gid, boss, office, store, idOf, saveSheet, settle: () => ask('salary'), run }
}
