/** Reads staff, punches and piece work for pay runs, attendance sheets and the home tab. No rights are checked here. */
import type { Period } from '#model/attendance.ts'
import { sum } from '#model/amount.ts'
import { DAY } from '#model/clock.ts'
import { jobNumberOf } from '#model/numbers.ts'
import type { Datar, Doc, Filter } from '#model/request.ts'
import { shiftsOf, withPositions } from '#model/staff.ts'
import { read, Refusal, sql, timeIn, type Database } from '#cloud/store/index.ts'

/** Records of this company, joined with others of the same company. */
async function recordsOf(db: Database, gid: string, datar: Partial<Datar> & { tbname: string }): Promise<Doc[]> {
  const all: Datar = { M_action: 'ChaXunSum', ...datar, matchObj: { ...datar.matchObj, gid } }
  return (await read(db, all, async () => ({ rows: { gid } }))).data ?? []
}

/** The staff: each worker with his wage scheme, its items, and the shifts of his position (`att_fid`). */
export async function staffOf(db: Database, gid: string, who: Filter = {}): Promise<Doc[]> {
  const staff = await recordsOf(db, gid, { tbname: 'T_staff', matchObj: who, ...withPositions })
  const shifts = await recordsOf(db, gid, { tbname: 'T_attClass' })
  const order = new Map(shifts.map(({ _id }, at) => [_id, at]))
  return staff.map((one) => {
    const ownShifts = [...new Set(shiftsOf(one))].flatMap((_id) => order.get(_id) ?? []).sort((a, b) => a - b)
    return { ...one, att_fid: ownShifts.map((at) => shifts[at]!) }
  })
}

/** The most punches that the server reads for one day, and for a whole period. More would keep other users waiting. */
const MOST_A_DAY = 100_000
const MOST_PUNCHES = 1_000_000
/** Punches of one person: more are a mistake of the machine or of an import. */
const MOST_OF_ONE = 10_000

/** To find the shift of a period's first punches, the server also reads the punches of the week before. */
const BEFORE = 7 * DAY

/** From when to when punches are read for a period. The last night shift ends on the day after the period. */
export const spanOf = ({ start, end }: Period): Period => ({ start: start - BEFORE, end: end + DAY })

export const punchesAround = (db: Database, gid: string, period: Period) => punchesIn(db, gid, spanOf(period))

/** Returns for each staff number the times of its punches, the earliest first. */
export async function punchesIn(db: Database, gid: string, { start, end }: Period): Promise<Map<string, number[]>> {
  const times = new Map<string, number[]>()
  let count = 0
  // day by day, so that colleagues are served in between
  for (let day = start; day < end; day += DAY) {
    for (const person of await punchesOn(db, gid, { start: day, end: Math.min(day + DAY, end) })) {
      count += person.times.length
      const number = jobNumberOf(person)
      if (!number) continue
      const personTimes = times.get(number) ?? []
      for (const time of person.times) personTimes.push(time)
      times.set(number, personTimes)
      if (personTimes.length > MOST_OF_ONE) throw new Refusal(`工号${number}的考勤数据过多，请核对`, 409)
    }
    if (count > MOST_PUNCHES) throw new Refusal('数据过多，请缩小查询范围', 413)
  }
  for (const personTimes of times.values()) personTimes.sort((a, b) => a - b)
  return times
}

async function punchesOn(db: Database, gid: string, { start, end }: Period) {
  const time = timeIn('attTime')
  const people = await db.query<{ jobNum: string; times: number[] }>(sql`
    select "jobNum", jsonb_agg(time) as times
    from (
      select doc ->> 'jobNum' as "jobNum", ${time} as time from "T_attData"
      where gid = ${gid}::text and ${time} >= ${start}::numeric and ${time} < ${end}::numeric limit ${MOST_A_DAY}::int
    ) as punch
    group by 1`)
  if (people.reduce((count, { times }) => count + times.length, 0) === MOST_A_DAY)
    throw new Refusal('数据过多，请缩小查询范围', 413)
  return people
}

/** The pay for piece work in the period, of each person and of all together. */
export async function pieceWorkOf(db: Database, gid: string, { start, end }: Period) {
  const sums = await db.query<{ staff: string | null; total: number }>(sql`
    select ref(doc -> 'supplier_fid') as staff, sum(coalesce(num(doc -> 'dueAmount'), num(doc -> 'amount'))) as total
    from "T_work" where gid = ${gid}::text and register_date >= ${start}::numeric and register_date < ${end}::numeric
    group by 1`)
  const totals = new Map(sums.map(({ staff, total }) => [staff, Number(total)]))
  return { by: ({ _id }: Doc) => totals.get(_id) ?? 0, all: sum(...totals.values()) }
}
