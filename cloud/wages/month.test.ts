import { expect, test } from 'vitest'
import { chinaTime, turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { Office } from '#cloud/posting/testing.ts'
import { insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { december, workdays } from './testing.ts'

const byDay = (from: number, to: number) =>
  workdays(from, to).flatMap((day) => [december(day, 7, 50), december(day, 17, 5)])
const byNight = (from: number, to: number) =>
  workdays(from, to).flatMap((day) => [december(day, 21, 50), december(day + 1, 6, 5)])

const minutes = { lateMinute: 10, earlyMinute: 10, lateMinuteNo: 120, earlyMinuteNo: 120 }
const shifts = [
  { _id: 'day', name: '白班', start: '8：00', end: '1700', upStart: '6:00', upEnd: '10:00', downStart: '16:30' },
  { _id: 'night', name: '夜班', start: '22:00', end: '6:00', upStart: '21:00', upEnd: '23:30', downStart: '5:30' },
].map((shift, at) => ({ ...shift, ...minutes, downEnd: ['20:00', '9:00'][at] }))

/** Makers are paid 6000 for 30 days, sellers 9000. What each gets for December, `pay`, was worked out by hand. */
const people: { name: string; job: string; since: number; left?: boolean; came: number[]; work?: number; pay: Doc }[] =
  [
    { name: '沈', job: 'maker', since: 1, came: byDay(1, 31), work: 250.5, pay: days(27, 27, 6250.5) },
    { name: '罗', job: 'maker', since: 1, came: byNight(-1, 31), pay: days(27, 27, 6000) },
    // this worker started on the 3rd of December, though his staff record says that he was hired on the 2nd of January
    { name: '孟', job: 'maker', since: december(33), came: byDay(3, 31), pay: days(25, 25, 5800) },
    { name: '白', job: 'maker', since: 1, left: true, came: byDay(1, 18), pay: days(16, 16, 3600) },
    // this worker was off for the last week, and back for a day in January
    {
      name: '方',
      job: 'maker',
      since: 1,
      left: true,
      came: byDay(1, 26).concat(byDay(35, 35)),
      pay: days(23, 23, 6000),
    },
    // this worker worked in November already, though his staff record says that he was hired on the 7th of December
    { name: '常', job: 'maker', since: december(7), came: byDay(0, 0).concat(byDay(7, 31)), pay: days(22, 22, 6000) },
    // this worker left on the 18th of November, and came back to help out
    {
      name: '钱',
      job: 'maker',
      since: 1,
      left: true,
      came: byDay(-20, -12).concat(byDay(29, 30)),
      pay: days(2, 2, 400),
    },
    // this worker came back on the 21st, and was hired anew
    { name: '孙', job: 'maker', since: december(21), came: byDay(1, 5).concat(byDay(21, 31)), pay: days(15, 15, 3200) },
    // this worker left on the 10th, and was hired anew in January
    { name: '李', job: 'maker', since: december(35), came: byDay(1, 10).concat(byDay(35, 35)), pay: days(9, 9, 2000) },
    // sellers are listed only on the attendance sheet of their own department
    { name: '许', job: 'seller', since: 1, left: true, came: byDay(1, 31), pay: days(27, 27, 9000) },
    { name: '秦', job: 'seller', since: december(21), came: byDay(21, 31), pay: days(10, 10, 3300) },
    { name: '古', job: 'seller', since: 1, left: true, came: [], pay: {} },
  ]
const TOTAL = 51550.5

function days(bubbDays: number, validDays: number, amount: number): Doc {
  return { bubbDays, validDays, amount }
}

test('a small firm settles its month, from the punches to the pay run; a user who makes a second run is asked first', async () => {
  turnClock(chinaTime(2027, 1, 4, 9))
  const world = await testServer()
  const boss = await world.person('周')
  const gid = await world.foundCompany(boss, '纸鸢盒业')
  const store = (tbname: string, records: Doc[]) =>
    insert(
      world.db,
      tbname,
      records.map((record) => ({ gid, ...record })),
    )
  await store('T_attClass', shifts)
  await store('T_wage', [
    { _id: 'maker', salary: 6000, minSalary: 2000 },
    { _id: 'seller', salary: 9000, minSalary: 0 },
  ])
  const attendance_fids = ['day', 'night']
  await store('T_position', [
    { _id: 'maker', wage_fid: 'maker', attendance_fids },
    { _id: 'seller', wage_fid: 'seller', attendance_fids },
  ])
  for (const [at, { name, job, since, left, came, work }] of people.entries()) {
    const [_id, jobNum] = [`staff-${name}`, `0${101 + at}`]
    await store('T_staff', [{ _id, name, jobNum, position_fid: job, up_time: since, state: left ? '3' : '1' }])
    await store(
      'T_attData',
      came.map((attTime) => ({ jobNum: 101 + at, attTime })),
    )
    if (work) await store('T_work', [{ supplier_fid: _id, dueAmount: work, register_date: december(32) - 1 }])
  }

  const office = new Office(world, boss, gid)
  const salaryDate = december(1)
  const lines = async (name: string) => (await world.post(name, { gid, salaryDate }, boss.token)).body.lines as Doc[]
  const isSeller = ({ name }: Doc) => people.some((one) => one.name === name && one.job === 'seller')
  const sheet = await lines('getAttData')
  for (const [supplier, detail] of [
    ['生产部', sheet.filter((line) => !isSeller(line))],
    ['业务部', sheet.filter(isSeller)],
  ] as const)
    await office.save('T_attendance', office.new({ supplier, supplier_fid: supplier, salaryDate, detail }))

  const detail = await lines('salary')
  const shown = detail.map(({ name, bubbDays, amount }) => {
    const { validDays } = sheet.find((line) => line.name === name)!
    return [name, { bubbDays, validDays, amount }]
  })
  const due = people.filter(({ came }) => came.length).map(({ name, pay }) => [name, pay])
  expect(Object.fromEntries(shown)).toEqual(Object.fromEntries(due))

  const run = () => office.new({ structure_fid: '生产部', salaryDate, amount: TOTAL, dueAmount: TOTAL, detail })
  const outcomes = await Promise.allSettled([office.save('T_salary', run()), office.save('T_salary', run())])
  const [refused] = outcomes.flatMap((one) => (one.status === 'rejected' ? one.reason.message : []))
  expect(refused).toBe(`409 2026-12已有结算JS27011001，共${TOTAL}元。再存一份会重复计算，是否继续？`)
  const again = run()
  await expect(office.save('T_salary', again)).rejects.toThrow('JS27011001')
  const [first] = (await boss.ask('T_salary', 'ChaXun', { matchObj: { gid } })).data!
  // the server asks again: the user has said yes about a run with the id `other`, not about the stored run
  await expect(office.save('T_salary', again, { agreed: ['other'] })).rejects.toThrow('JS27011001')
  // when the user adds 古 by hand, the server writes this name into the new line
  again.record.detail = [...detail, { productId: { _id: 'staff-古', name: '古' }, amount: 100 }]
  await office.save('T_salary', again, { agreed: [first!._id] })
  expect(again.record.detail.map(({ name }: Doc) => name)).toEqual([...detail.map(({ name }) => name), '古'])
  // a user who saves the same run again is not asked
  await office.save('T_salary', again)
  expect((await boss.ask('T_salary', 'ChaXunCount', { matchObj: { gid } })).total).toBe(2)

  const [work] = (await boss.ask('T_work', 'ChaXun', { matchObj: { gid } })).data!
  const late = office.new({ ...work, dueAmount: 300 })
  const warnings = ['2026-12的工资已结算，本次改动没有计入工资，请核对']
  expect((await office.save('T_work', late)).messages).toEqual(warnings)
  expect((await office.save('T_work', late)).messages).toEqual([])
  turnClock(december(31))
  const last = office.new({ ...work, _id: '', dueAmount: 40 })
  expect((await office.save('T_work', last, { isLost: true })).messages).toEqual(warnings)
  expect((await office.askForLostAnswer('T_work', last)).messages).toEqual(warnings)
  const asked = await world.post('getUses', { tbname: 'T_work', matchObj: { gid, _id: work!._id } }, boss.token)
  expect(asked.body).toEqual({ uses: [{ title: '结算', count: 2 }] })
})
