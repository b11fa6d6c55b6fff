/*
 * Asks a test server for attendance sheets, pay runs and a worker's own forecast, and compares the
 * lines and messages with amounts worked out by hand. One company is set up before all tests, with
 * punches and piece work placed just inside and just outside April 2026. The tests share its
 * database, so records stored by one are still there for the next, and their order counts: the pay
 * run test first expects that no sheet exists, then stores some. Only the clock is set anew each
 * time. Tests that need unusual shifts or masses of punches found a company of their own.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { chinaTime, turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { insert, sql } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

type World = Awaited<ReturnType<typeof testServer>>
type Person = Awaited<ReturnType<World['person']>>

let world: World
let boss: Person
let clerk: Person
let gid: string

const april = (day: number, hour = 0, minute = 0) => chinaTime(2026, 4, day, hour, minute)
const may = (day: number, hour = 0, minute = 0) => chinaTime(2026, 5, day, hour, minute)
const march31 = (hour = 0, minute = 0) => chinaTime(2026, 3, 31, hour, minute)
/**
 * A `gid` in the record replaces the default one, which lets the same helper write records of
 * another company.
 */
const store = (tbname: string, ...records: Doc[]) =>
  insert(
    world.db,
    tbname,
    records.map((record) => ({ gid, ...record })),
  )
/**
 * The number is `unknown` because punches carry it as text or as a number, with or without leading
 * zeros.
 */
const punches = (jobNum: unknown, ...times: number[]) =>
  store('T_attData', ...times.map((attTime) => ({ jobNum, attTime })))
const ask = (name: string, payload: Doc, who = clerk) => world.post(name, { gid, ...payload }, who.token)

/**
 * A field without a value becomes an empty text between two spaces, as in '30 0 100.5  100.5',
 * where the sales are missing.
 */
const linesByName = ({ body }: { body: Doc }, ...fields: string[]) =>
  Object.fromEntries(body.lines.map((line: Doc) => [line.productId.name, fields.map((field) => line[field]).join(' ')]))

beforeAll(async () => {
  // On May 4th April is over, so it can be settled.
  turnClock(chinaTime(2026, 5, 4, 9))
  world = await testServer()
  boss = await world.person('周')
  clerk = await world.person('许')
  gid = await world.foundCompany(boss, '纸鸢盒业')
  // The clerk may add sheets and pay runs but may not look at what they are computed from. The
  // tests thus show that the right to add is enough.
  const none = { look: false }
  await world.employ(boss, gid, clerk, {
    T_attendance: { add: true },
    T_salary: { add: true },
    T_attData: none,
    T_attClass: none,
    T_wage: none,
    T_otherWage: none,
    T_work: none,
  })
  // The punches at 21:50 and 6:05 lie within these windows, and neither is late or early.
  const night = { start: '22:00', end: '6:00', upStart: '21:00', upEnd: '23:00', downStart: '5:30', downEnd: '9:00' }
  await store('T_attClass', { _id: 'night', name: '夜班', ...night })
  await store('T_otherWage', { _id: 'share', name: '业务抽成', unitPrice: '0.01' })
  await store('T_wage', { _id: 'scheme', salary: 3000, minSalary: 1000 })
  await store('T_wageDetail', { sid: 'scheme', productId: 'share' })
  // The guard has a shift but no wage scheme, so the pay run reports him as not configured. The
  // seller has a scheme but no shift, so the default one applies.
  await store(
    'T_position',
    { _id: 'guard', attendance_fids: ['night'] },
    { _id: 'seller', wage_fid: 'scheme', attendance_fids: '' },
  )
  // Two people have left: 白 still has punches in April, 古 has none. The pay run must keep the
  // first and leave out the second.
  await store(
    'T_staff',
    { _id: 'g', name: '罗', jobNum: '0012', position_fid: 'guard', state: '1' },
    { _id: 's', name: '孟', jobNum: 'A7', position_fid: 'seller', state: '0', up_time: april(16) },
    { _id: 'gone', name: '白', jobNum: '13', position_fid: 'seller', state: '3', up_time: april(1) },
    { _id: 'long-gone', name: '古', jobNum: '14', position_fid: 'seller', state: '3' },
  )
  // The punch at 6:00 on April 1st ends a night of March and does not count. The nights from the
  // 1st to the 2nd and from April 30th to May 1st remain, which makes two days. The number 12 has
  // to match the staff number '0012'.
  await punches(12, april(1, 6), april(1, 21, 50), april(2, 6, 5), april(30, 21, 55), may(1, 6, 2))
  await punches('A7', april(20, 7, 50), april(20, 12, 10), may(1, 7, 50))
  await punches(13, april(3, 7, 50), april(3, 12, 10))
  // Nobody has this number, so the sheet must mention it.
  await punches('077', april(3, 7, 50))
  // This punch of another unknown number is read too, as part of the week before the period, but
  // it must not appear in the message about April.
  await punches(78, march31(7, 50))
  // The default date lies well inside April; the other dates test the edges of the month.
  const work = (supplier_fid: string, dueAmount: unknown, register_date = april(9)) => ({
    supplier_fid,
    dueAmount,
    register_date,
  })
  // The amount for May 1st falls out, while the one a millisecond earlier still counts. April thus
  // has 100.5 + 899.5 = 1000.
  await store('T_work', work('g', '100.5'), work('g', 20, may(1)), work('s', 899.5, may(1) - 1))
  // The other company uses the same staff number and the same staff id. If a query forgot the
  // company, the guard would get a further punch or 7000 more, and the pay run would find a sheet
  // too early.
  await store('T_attData', { gid: 'other', jobNum: 12, attTime: april(10, 22) })
  await store('T_attendance', { gid: 'other', salaryDate: april(1) })
  await store('T_work', { gid: 'other', ...work('g', 7000) })
})

// One test turns the clock back to April, which would make the later ones fail.
beforeEach(() => turnClock(chinaTime(2026, 5, 4, 9)))

test('an attendance sheet judges each person by the shifts of his position, and counts a night shift that ends in the next month', async () => {
  // The date may be any moment of the month: the 17th at 11:00 gives the whole of April.
  const sheet = await ask('getAttData', { salaryDate: april(17, 11) })
  expect(linesByName(sheet, 'bubbDays', 'validDays', 'lateMinute')).toEqual({ 罗: '2 2 0', 孟: '1 1 0', 白: '1 1 0' })
  // Staff are read together with their wage schemes, which this clerk may not see, so no trace of
  // them may reach the reply.
  expect(JSON.stringify(sheet.body)).not.toContain('wage')
  // '077' is reported as 77, without its leading zero.
  expect(sheet.body.msg).toBe('没有工号为77的员工，其考勤没有计入')
})

test('a user who makes an attendance sheet reads which shifts have wrong hours', async () => {
  const other = await world.foundCompany(boss, '换班的公司')
  // Here the company comes after the record, so it wins over the default of `store`. Ids get the
  // company as a prefix; records without an id stay without one.
  const ours = (tbname: string, ...records: Doc[]) =>
    store(tbname, ...records.map((record) => ({ ...record, gid: other, _id: record._id && `${other}-${record._id}` })))
  const windows = { upStart: '6:00', upEnd: '10:00', downStart: '16:00', downEnd: '20:00' }
  await ours('T_attClass', { _id: 'day', name: '白班', start: '8:00', end: '17:00', ...windows })
  // Three of the four times can't be read, and each gets its own warning.
  await ours('T_attClass', { _id: 'alone', name: '门卫', start: '8.5', end: '五点', upStart: '7.75' })
  // The packer has no shifts, so his people are counted under the default shift.
  await ours('T_position', { _id: 'maker', attendance_fids: [`${other}-day`] }, { _id: 'packer' })
  await ours('T_position', { _id: 'guard', attendance_fids: [`${other}-alone`] })
  await ours('T_staff', { _id: 'guard', name: '程', jobNum: 300, position_fid: `${other}-guard` })
  await ours('T_attData', { jobNum: 300, attTime: april(2, 8, 25) })
  /** Until the 16th all makers come late, from the 26th on only one does. The packers leave too early every day. */
  const hourOf = (day: number, at: number) => (day < 17 || (day > 25 && !at) ? 8 : 7)
  // Numbers 0 to 2 are makers, 3 and 4 packers. Up to the 16th three makers are late and none is
  // on time, a surplus of 3, so these 16 days count as wrong. From the 26th one is late and two
  // are not, a surplus of -1, so those days do not. The two packers give a surplus of 2 on all 30
  // days.
  for (const at of [0, 1, 2, 3, 4]) {
    const jobNum = 201 + at
    await ours('T_staff', {
      _id: `s${at}`,
      name: `员工${at}`,
      jobNum,
      position_fid: `${other}-${at > 2 ? 'packer' : 'maker'}`,
    })
    const days = Array.from({ length: 30 }, (_, day) => day + 1)
    const times = days.flatMap((day) => [april(day, hourOf(day, at), 50), april(day, 18, 5)])
    await ours('T_attData', ...times.map((attTime) => ({ jobNum, attTime })))
  }
  const { body } = await world.post('getAttData', { gid: other, salaryDate: april(1) }, boss.token)
  // The lines are sorted first, so the order of the warnings is not tested, and the expected ones
  // must stand in sorted order.
  expect(body.msg.split('\n').sort()).toEqual([
    '“白班”在1日至16日有16天多数人迟到、早退或缺勤，请核对班次时间',
    '“门卫”的时间“7.75”无法识别，请改成如 8:30',
    '“门卫”的时间“8.5”无法识别，请改成如 8:30',
    '“门卫”的时间“五点”无法识别，请改成如 8:30',
    '默认班次（职位未设置班次）在1日至30日有30天多数人迟到、早退或缺勤，请核对班次时间',
  ])
})

test('a user who asks in April for the attendance sheet or the pay run of April reads that he must wait until May', async () => {
  // This is the last hour of the month, when it is still too early.
  turnClock(april(30, 23))
  const msg = '2026-04还没有结束，下月起才能核算'
  expect((await ask('getAttData', { salaryDate: april(1) })).body).toEqual({ lines: [], msg })
  // a worker who leaves today need not wait for his money: the message tells how to pay him now
  const way = '。本月离司的现在就可结算：点⊕增加明细，选择他并填出勤天数'
  expect((await ask('salary', { salaryDate: april(1) })).body).toEqual({ msg: msg + way })
})

test('a pay run needs the month’s attendance sheet, and leaves out only people who have left and earned nothing', async () => {
  // The other company already has a sheet for April, and it must not count here.
  expect((await ask('salary', { salaryDate: april(1) })).body).toEqual({
    msg: '获取考勤信息失败，请先完成2026-04的考勤核算。不用考勤机的，考勤没有明细也可保存',
  })
  // 'sheet' and 'newer' both belong to April and their lines are put together. 'other' is dated
  // May 1st, where April has ended, so its single day must not replace the 14 days of 孟.
  await store(
    'T_attendance',
    { _id: 'sheet', salaryDate: april(1), register_date: 1 },
    { _id: 'other', salaryDate: may(1) },
    { _id: 'newer', salaryDate: april(30), register_date: 2 },
  )
  await store(
    'T_attendanceDetail',
    { sid: 'sheet', productId: 'gone', bubbDays: 15 },
    { sid: 'other', productId: 's', bubbDays: 1 },
    // a later sheet of another department has its own people only
    { sid: 'newer', productId: 's', bubbDays: 14 },
  )
  // the message names 古, who has left and has no punches: he was paid for March, and perhaps worked in April as well
  await store('T_salary', { _id: 'march', salaryDate: march31() })
  await store(
    'T_salaryDetail',
    { sid: 'march', productId: 'long-gone', amount: 3000 },
    { sid: 'march', productId: 's', amount: 1 },
  )
  const run = await ask('salary', { salaryDate: april(20) })
  // All workers together earn 1000 by piece work. Sales are taken to be four times that: the seller gets 1 % of 4000.
  const pay = linesByName(run, 'bubbDays', 'lead', 'count', 'sales', 'amount')
  // 孟 gets 1500 + 899.5 + 40 = 2439.5 and 白 gets 1500 + 0 + 40 = 1540. 罗 is on neither sheet of
  // April and still has a line; without a scheme he gets his piece work alone.
  expect(pay).toMatchObject({ 罗: '30 0 100.5  100.5', 孟: '14 1500 899.5 40 2439.5', 白: '15 1500 0 40 1540' })
  expect(pay).not.toHaveProperty('古')
  expect(run.body.msg).toBe('待遇未配置：user-许、罗\n已离司且当月没有考勤，未列入：古')
  // a colleague who may not look at the staff still reads the names
  expect(run.body.lines[0]).toMatchObject({ name: run.body.lines[0].productId.name })
})

test.each([
  ['is not added without a time', 'TianJia', { jobNum: '12' }, '409'],
  ['keeps its time when a user empties it', 'XiuGai', { attTime: '' }, '409'],
  ['can get a remark', 'XiuGai', { remark: '补' }, ''],
] as const)('a punch %s', async (_, action, contentObj, status) => {
  const matchObj = action === 'XiuGai' ? { gid, _id: 'x' } : undefined
  const written = boss.ask('T_attData', action, { matchObj, contentObj: { gid, ...contentObj } })
  // An empty status means that the write must succeed.
  if (status) await expect(written).rejects.toThrow(status)
  else await written
})

test('if a worker has over ten thousand punches, the user gets a message with the worker’s staff number, and no attendance sheet', async () => {
  const other = await world.foundCompany(boss, '别的公司')
  // The punches are one millisecond apart, so all 10,001 fall on one day. That is far below the
  // limit for a day, and only the limit for one person can refuse them. No staff record has this
  // number: the limit applies before punches are matched with staff.
  await world.db.query(sql`
    insert into "T_attData" (doc)
    select jsonb_build_object('_id', 'made-up-' || n, 'gid', ${other}::text, 'jobNum', '007', 'attTime', ${april(3)}::bigint + n)
    from generate_series(1, 10001) as n`)
  const reply = await world.post('getAttData', { gid: other, salaryDate: april(1) }, boss.token)
  expect(reply).toMatchObject({ status: 409, body: { msg: expect.stringContaining('工号7') } })
})

test('only a user who may add a pay run gets its lines, and only those of his own company', async () => {
  const visitor = await world.person('过客')
  const worker = await world.person('沈')
  await world.employ(boss, gid, worker, { T_attendance: { look: true } })
  // The visitor is not employed here, and the worker may look at sheets but not add them. Neither
  // is enough.
  for (const [who, name] of [
    [visitor, 'salary'],
    [worker, 'salary'],
    [worker, 'getAttData'],
  ] as const)
    expect((await ask(name, { salaryDate: april(1) }, who)).status).toBe(403)
  // The forecast is open to everyone, so a stranger gets an empty reply instead of a refusal.
  expect((await ask('getPredict', { startDate: april(1), endDate: april(30) }, visitor)).body).toEqual({})
  expect((await ask('getPredict', { startDate: 0, endDate: april(30) }, worker)).status).toBe(400)
  expect((await ask('salary', { salaryDate: '?' })).status).toBe(400)
})

test('a worker reads what he may expect to be paid for a whole period, whatever his rights', async () => {
  // Employing the clerk in the setup has created this staff record; piece work is booked on its
  // id.
  const [own] = await world.db.query<{ _id: string }>(
    sql`select _id from "T_staff" where name_fid = ${clerk.uid}::text`,
  )
  // he was entered a second time by mistake
  await store('T_staff', { name_fid: clerk.uid, name: '重复', state: '3', register_date: may(4, 10) })
  // The work is dated in the last millisecond of April 10th, after the `endDate` asked for below,
  // which is a second before midnight. It counts all the same, so the forecast must cover whole
  // days.
  await store('T_work', { supplier_fid: own!._id, dueAmount: 30, register_date: april(11) - 1 })
  const { body } = await ask('getPredict', { startDate: april(1, 0, 1), endDate: april(11) - 1000 })
  // The clerk has no wage scheme, so his piece work of 30 is all he can expect. The second staff
  // record, which is marked as left, must not take the place of the first.
  expect(body.line).toMatchObject({ lead: 0, count: 30, sales: '', amount: 30, productId: { name: clerk.uid } })
})
