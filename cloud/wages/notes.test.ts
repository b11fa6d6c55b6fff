/*
 * These tests check what a pay run pays each worker and which doubtful cases its message names. A
 * test sets up a firm with workers and punches, stores extra records such as leave or advances,
 * makes an attendance sheet with `saveSheet`, and lets `settle` return the lines and the message.
 * The order matters: punches or staff changes stored after `saveSheet` are not on the sheet. The
 * last tests save pay runs through `office.save`, which asks before anyone is paid twice, and read
 * what a worker is shown as his own pay. All firms live in the one `world` that is started before
 * the first test.
 */
import { beforeAll, expect, test } from 'vitest'
import { turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { World } from '#cloud/posting/testing.ts'
import { find, update } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { days, december, firmOf, job, punchesOn, workdays, type Person } from './testing.ts'

let world: World
// `void` discards the assigned value, because Vitest would take a function returned from this hook
// for a teardown.
beforeAll(async () => void (world = await testServer()))
const firm = (people: Person[]) => firmOf(world, people)

/**
 * `hasExpired` compares the end of the last day with the end of the month. An end on the 15th is
 * over by the 16th and gets named. An end on the 31st at 9:00 runs to midnight, which is not
 * before the month's end, so it stays unnamed.
 */
const commission = (endDate: number) => job(6000, { name: '业务抽成', unitPrice: 0.01, endDate })

/**
 * The order of the notes is free, but the order of names within one note is not, since only whole
 * lines are sorted. A missing message fails here at `split`.
 */
const expectNotes = (msg: string, lines: string[]) => expect(msg.split('\n').sort()).toEqual(lines.toSorted())

test('a user who makes a pay run is told whose pay is perhaps wrong or missing, and why', async () => {
  // Day numbers run past the month on both sides: `december(33)` is 2 January, and `december(-9)`
  // falls in November.
  const { store, idOf, saveSheet, settle } = await firm([
    { name: '常' },
    { name: '方', left: true, came: days(1, 12) },
    { name: '许', left: true, came: days(1, 10) },
    { name: '古', left: true, came: [] },
    { name: '孟', came: [] },
    { name: '郑', came: [] },
    { name: '秦', came: [], since: december(33) },
    { name: '钱', came: days(33, 34), since: december(33) },
    { name: '辛', job: job(9000), paidInNovember: 6000 },
    { name: '沈' },
    { name: '白', job: commission(december(15)) },
    { name: '罗', job: commission(december(31, 9)) },
    { name: '康', job: job(0) },
  ])
  await store('T_work', { supplier_fid: idOf('常'), dueAmount: 100, register_date: december(9) })
  const advance = { supplier_fid: idOf('沈'), type: '预支工资', amount: '500', startDate: december(9), audit: '0' }
  // Only the first two count, 500 + 300 = 800. The second has no start date, so `advancesIn` takes
  // its register date, late on the 31st. The others drop out: one starts on 1 January, one is
  // refused (`'3'`), one is of another type.
  await store(
    'T_lendMoney',
    advance,
    { ...advance, amount: 300, startDate: '', register_date: december(31, 23) },
    { ...advance, startDate: december(32) },
    { ...advance, audit: '3' },
    { ...advance, type: '其它' },
  )
  // The leave begins in November, but only its 31 days in December may be counted. It has no type,
  // so `leaveOf` calls it 请假.
  await store('T_holiday', {
    supplier_fid: idOf('郑'),
    startDate: december(-9, 8),
    endDate: december(31, 18),
    audit: '1',
  })
  // the department of 许 has made no attendance sheet
  await saveSheet(({ name }) => name !== '许')
  // Number 102 is 方, the second person. His sheet already lists days 1 to 12, so these punches
  // make `isOutdated` find a difference. Stored before `saveSheet`, they would be on the sheet and
  // no note would follow.
  await store('T_attData', ...days(13, 31).map((attTime) => ({ jobNum: 102, attTime })))

  const { lines, msg } = await settle()
  expectNotes(msg, [
    '1月2日入职，按0天计薪：秦',
    '已离司且当月没有考勤，未列入：古',
    '已离司且当月考勤没有核算，未列入：许',
    '考勤核算后又有补录，请重新核算：方',
    '有考勤而应发为0，按时计薪的请填“计时”：康',
    '固薪与上月不同，整月按新固薪计：辛6000→9000',
    '当月申请过预支工资，已发放的请在“预借”中扣除：沈800',
    '其它待遇已过截止日期，仍在计算：白（业务抽成）',
    '开工31天，出勤0天，按整月计薪：孟',
    '开工31天，出勤0天，请假31天，按整月计薪：郑',
  ])
  const paid = (all: Doc[]) => Object.fromEntries(all.map(({ name, amount }) => [name, amount]))
  // A day is worth 6000 / 30 = 200, so 方 gets 12 × 200 = 2400 from the outdated sheet. 白 still
  // gets 4 of commission, though its end date has passed: the note warns, but the pay is not
  // changed.
  expect(paid(lines)).toMatchObject({ 方: 2400, 孟: 6000, 秦: 0, 钱: 0, 辛: 9000, 白: 6004 })
  // The new sheet takes in the late punches of 方 and, for the first time, 许 with 10 days, or 2000.
  await saveSheet()
  const again = await settle()
  expect(paid(again.lines)).toMatchObject({ 方: 6000, 许: 2000 })
  // Both notes about the sheet contain this word, so one pattern shows that both are gone.
  expect(again.msg).not.toMatch(/核算/)
})

test('the message names workers who are paid for days on which they did not come, except for paid leave and usual days off', async () => {
  // Sundays are left out, which makes 27 working days, the 开工27天 of the expected notes.
  const all = workdays(1, 31)
  const without = (...days: number[]) => punchesOn(all.filter((day) => !days.includes(day)))
  // A person without `says` must not be named. Days off within the time of employment are paid: 秦
  // gets the 22 calendar days from the 10th, 4400, and 钱 the 18 days up to the 18th, 3600.
  const people: (Person & { paid: number; says?: string })[] = [
    { name: '常', came: punchesOn(all), paid: 6000 },
    { name: '沈', came: punchesOn([3, 4]), paid: 6000, says: '开工27天，出勤2天，按整月计薪' },
    // this worker has come back after months, and his staff record is still the old one
    { name: '孙', came: punchesOn(workdays(21, 31)), paid: 6000, says: '开工27天，出勤10天，按整月计薪' },
    { name: '方', came: without(9), paid: 6000, says: '开工27天，出勤26天，事假1天，按整月计薪' },
    { name: '许', came: without(14, 15, 16), paid: 6000 },
    { name: '孟', came: without(22), paid: 6000, says: '开工27天，出勤26天，按整月计薪' },
    { name: '郑', came: [], isOnLongLeave: true, paid: 6000, says: '开工27天，出勤0天，长假27天，按整月计薪' },
    { name: '秦', came: punchesOn(workdays(10, 31)), since: december(10), paid: 4400 },
    { name: '钱', came: punchesOn(workdays(-20, 18)), left: true, paid: 3600 },
    // one worker comes from Monday to Friday, the other on three days a week
    { name: '白', came: punchesOn(workdays(1, 31, [1, 2, 3, 4, 5])), paid: 6000 },
    { name: '辛', came: punchesOn(workdays(1, 31, [1, 3, 5])), paid: 6000 },
    // this worker has also come on a Sunday
    { name: '古', came: punchesOn([...all, 13]), paid: 6000 },
  ]
  const { store, idOf, saveSheet, settle } = await firm(people)
  const leave = (name: string, type: string, from: number, to: number) =>
    store('T_holiday', { supplier_fid: idOf(name), type, startDate: from, endDate: to })
  // From 9:00 to 9:00 the next day is one day of leave, because `leaveOf` steps by whole days and
  // stops before the end.
  await leave('方', '2', december(9, 9), december(10, 9))
  await leave('许', '8', december(14, 8), december(16, 18))
  await saveSheet()
  const { lines, msg } = await settle()
  const paid = lines.map(({ name, amount }: Doc) => [name, amount])
  // `toEqual` also fails if a worker is left out of the run or an unexpected one is in it.
  expect(Object.fromEntries(paid)).toEqual(Object.fromEntries(people.map(({ name, paid }) => [name, paid])))
  expectNotes(
    msg,
    people.flatMap(({ name, says }) => (says ? `${says}：${name}` : [])),
  )
})

test('if people take turns to rest, only those who stay away longer are named', async () => {
  const month = workdays(1, 31, [0, 1, 2, 3, 4, 5, 6])
  // The rest days never overlap: they fill days 1–5, 9–13, 14–18 and 22–26, one person a day. So
  // the firm is open on all 31 days, and no one rests on a fixed weekday.
  const turns = [1, 2, 3, 4, 5].map((first) => {
    const rest = [first, first + 8, first + 13, first + 21]
    return { name: `员工${first}`, came: punchesOn(month.filter((day) => !rest.includes(day))) }
  })
  const resting = await firm([...turns, { name: '方', came: days(1, 20) }])
  await resting.saveSheet()
  expect((await resting.settle()).msg).toBe('开工31天，出勤20天，按整月计薪：方')
  // In this firm three guards take turns, one each day. The other workers come every day.
  const guards = ['沈', '罗', '孟'].map((name, at) => ({
    name,
    came: punchesOn(month.filter((day) => day % 3 === at)),
  }))
  const guarded = await firm([...'常许秦钱'].map((name): Person => ({ name })).concat(guards))
  // The guards come on only 10 or 11 of 31 days. They are given one common position, with the id
  // of 沈 as its value, before the run is settled.
  for (const { name } of guards)
    await update(world.db, 'T_staff', { _id: guarded.idOf(name) }, { position_fid: guarded.idOf('沈') })
  await guarded.saveSheet()
  // `notesOnPayRun` returns an empty text if there is nothing to say, but the user must then get
  // no message at all.
  expect((await guarded.settle()).msg).toBeUndefined()
  // Only the first of four people punches. The three without punches must not be reported as
  // absent.
  const hardlyPunching = await firm(['常', '沈', '罗', '方'].map((name, at) => ({ name, came: at ? [] : days(1, 31) })))
  await hardlyPunching.saveSheet()
  expect((await hardlyPunching.settle()).msg).toBeUndefined()
})

test('in a firm without punches the message names workers who are on leave, are new or have left', async () => {
  const { store, idOf, settle } = await firm([
    { name: '常', came: [] },
    { name: '方', came: [] },
    { name: '郑', came: [], isOnLongLeave: true },
    { name: '沈', came: [], since: december(10, 9) },
    { name: '罗', came: [], since: december(10, 9) },
    { name: '许', came: [], since: december(5), left: true },
    { name: '白', came: [], since: december(33), left: true },
  ])
  await store('T_holiday', { supplier_fid: idOf('方'), type: '2', startDate: december(9, 9), endDate: december(10, 9) })
  // This sheet has no lines, as nobody in the firm punches.
  await store('T_attendance', { salaryDate: december(1) })
  // 许 was hired on the 5th, within the month, so he may still be owed pay; 白 was hired in January
  // and is not named. 22 days are the 10th to the 31st, counting both.
  expectNotes((await settle()).msg, [
    '已离司且当月没有考勤，未列入：许',
    '事假1天，按整月计薪：方',
    '长假31天，按整月计薪：郑',
    '12月10日入职，按22天计薪：罗、沈',
  ])
})

test('an ordinary month brings no message, with punches or without', async () => {
  const people = ['常', '沈', '罗'].map((name): Person => ({ name }))
  // Where people punch, a worker hired during the month brings no note if he came from his first
  // day on.
  const punching = await firm([...people, { name: '新', since: december(15), came: days(15, 31) }])
  await punching.saveSheet()
  expect((await punching.settle()).msg).toBeUndefined()
  const others = await firm(people.map((one) => ({ ...one, came: [] })))
  await others.store('T_attendance', { salaryDate: december(1) })
  expect((await others.settle()).msg).toBeUndefined()
})

test('of two attendance sheets the one that was saved last counts', async () => {
  const { office, saveSheet, settle } = await firm([{ name: '方', left: true, came: days(1, 12) }, { name: '常' }])
  const first = await saveSheet()
  // The clock moves on before each save, so that the order of saving is clear. The sheet made
  // first is saved last, at 11:00, and its 20 days must win over the 12 punched ones: 20 × 200 =
  // 4000.
  turnClock(december(35, 10))
  await saveSheet()
  turnClock(december(35, 11))
  first.record.detail[0].bubbDays = 20
  await office.save('T_attendance', first)
  expect((await settle()).lines[0]).toMatchObject({ name: '方', bubbDays: 20, amount: 4000 })
})

test('a pay run can be made from attendance sheets that are together too long for one answer of the server', async () => {
  const { store, idOf, settle } = await firm([{ name: '方', left: true, came: days(1, 12) }])
  const punches = 'x'.repeat(900_000)
  for (let day = 1; day <= 20; day++) {
    await store('T_attendance', { _id: idOf(`sheet-${day}`), salaryDate: december(1), register_date: day })
    // For day 1 both keys are `d1` and the empty text replaces the long one. The other 19 sheets
    // carry 900,000 characters each, 17.1 million together.
    const attData = { d1: punches, [`d${day}`]: '' }
    await store('T_attendanceDetail', { sid: idOf(`sheet-${day}`), productId: idOf('方'), bubbDays: 2, attData })
  }
  // All 20 sheets list 方 with 2 days, but just one sheet counts: 2 × 200 = 400.
  expect((await settle()).lines).toMatchObject([{ name: '方', bubbDays: 2, amount: 400 }])
})

test('a worker who has left the firm is also paid for holidays, and for days off that were not refused', async () => {
  // Nobody punches from the 3rd to the 21st, so these days count as closed.
  const holiday = [...days(-20, 2), ...days(22, 31)]
  const one = { left: true }
  const { store, idOf, saveSheet, settle } = await firm([
    { name: '常', came: holiday },
    { name: '沈', came: holiday },
    { name: '罗', came: holiday },
    { name: '方', ...one, came: [...days(-20, -1), ...days(23, 25)] },
    { name: '许', ...one, came: [...days(-120, -110), ...days(29, 30)] },
    { name: '古', ...one, came: days(29, 30) },
    { name: '孟', ...one, came: [...days(-20, -15), ...days(30, 31)] },
    { name: '辛', ...one, came: [...days(-20, -15), ...days(30, 31)] },
  ])
  // The leave fills the gap between the punches of day -15 and day 30 exactly. Undecided (`'0'`),
  // it keeps the whole month paid; refused (`'3'`), it leaves 2 days, or 400.
  const leave = { startDate: december(-14, 8), endDate: december(29, 18) }
  await store('T_holiday', { supplier_fid: idOf('孟'), audit: '0', ...leave })
  await store('T_holiday', { supplier_fid: idOf('辛'), audit: '3', ...leave })
  await saveSheet()
  const { lines } = await settle()
  // 古 has no earlier punches, so the server can't tell how long he was away: he is paid for the whole month
  const due = { 常: 6000, 方: 5000, 许: 400, 古: 6000, 孟: 6000, 辛: 400 }
  expect(Object.fromEntries(lines.map(({ name, amount }: Doc) => [name, amount]))).toMatchObject(due)
})

test('people with long absences are named with the days for which they are paid', async () => {
  const holiday = [...days(-20, 2), ...days(20, 28)]
  const { store, idOf, saveSheet, settle } = await firm([
    { name: '常' },
    { name: '沈' },
    { name: '罗', came: holiday },
    { name: '方', left: true, came: holiday },
    { name: '许', left: true, came: days(-20, 9) },
    { name: '孟', came: [] },
  ])
  const leave = { startDate: december(10, 8), endDate: december(20, 18) }
  await store('T_holiday', { supplier_fid: idOf('许'), type: '2', ...leave })
  await store('T_holiday', { supplier_fid: idOf('孟'), type: '8', ...leave, endDate: december(31, 18) })
  await saveSheet()
  // His punches bear the old number and can't be found under the new one. The sheet was made
  // before the change and still has his days, so he must not be named.
  await update(world.db, 'T_staff', { _id: idOf('沈') }, { jobNum: '901' })
  // 罗 and 方 came on days 1, 2 and 20 to 28, which is 11 days. For those who have left, the open
  // days are counted only to the last day seen or on leave: the 28th for 方, the 20th for 许.
  expectNotes((await settle()).msg, [
    '开工31天，出勤11天，按整月计薪：罗',
    '开工28天，出勤11天，按11天计薪：方',
    '开工20天，出勤9天，事假11天，按9天计薪：许',
    '开工31天，出勤0天，公出22天，按整月计薪：孟',
  ])
})

test('two people with the same name are told apart by their numbers', async () => {
  const { idOf, saveSheet, settle } = await firm([{ name: '常' }, { name: '沈', came: [] }, { name: '罗' }])
  await update(world.db, 'T_staff', { _id: idOf('罗') }, { name: '沈' })
  await saveSheet()
  expect((await settle()).msg).toBe('开工31天，出勤0天，按整月计薪：沈（工号102）')
})

test('the server sees from the punches that a firm was closed for holidays, even if only two people work there', async () => {
  const came = [...days(-20, 2), ...days(20, 28)]
  const { saveSheet, settle } = await firm([
    { name: '常', came },
    { name: '方', left: true, came },
  ])
  await saveSheet()
  const { lines, msg } = await settle()
  // 5600 is 28 days × 200: the closed days up to his last punch are paid, although `bubbDays`
  // holds only the 11 days on which he came.
  expect(lines.find(({ name }: Doc) => name === '方')).toMatchObject({ bubbDays: 11, amount: 5600 })
  expect(msg).toBeUndefined()
})

test('if people in a pay run have already been paid for the month, the server asks about these people only', async () => {
  const { office, saveSheet, settle, run } = await firm(['常', '沈', '罗', '方', '许'].map((name) => ({ name })))
  await saveSheet()
  const { lines } = await settle()
  // Each form gets its own copies, so that saving or changing one run can't alter the lines of
  // another.
  const only = (...names: string[]) => structuredClone(lines.filter(({ name }: Doc) => names.includes(name)))
  await office.save('T_salary', run(only('罗')))
  const all = run(only('常', '沈', '罗'))
  const question = (names: string) => `元。再存一份会重复计算${names}，是否继续？`
  await expect(office.save('T_salary', all)).rejects.toThrow(question('罗'))
  all.record.detail = only('常', '沈')
  await office.save('T_salary', all)
  // This run has already stored 常 and 沈. Saving it again must not ask about them, only about 罗,
  // whom the other run pays.
  all.record.detail.push(...only('罗'))
  await expect(office.save('T_salary', all)).rejects.toThrow(question('罗'))
  await expect(office.save('T_salary', run(only('沈', '方')))).rejects.toThrow(question('沈'))
  // If the only person in the run is already paid, the question gives no name.
  await expect(office.save('T_salary', run(only('罗')))).rejects.toThrow(question(''))
  // This also shows that the rejected run with 沈 and 方 stored nothing, or else 方 would count as
  // paid.
  await office.save('T_salary', run(only('方', '许')))
})

test('if a colleague has just added the same person to a pay run, the server asks before it pays him twice', async () => {
  const { office, saveSheet, settle, run } = await firm(['常', '沈'].map((name) => ({ name })))
  await saveSheet()
  const [first, added] = (await settle()).lines
  const form = run([first])
  await office.save('T_salary', form)
  form.record.detail.push(structuredClone(added))
  await office.save('T_salary', form)
  // the form has loaded the colleague's line, and still has the one that the user has added himself
  form.record.detail.push(structuredClone(added))
  await expect(office.save('T_salary', form)).rejects.toThrow(`重复计算${added.name}，是否继续？`)
  form.record.detail.pop()
  await office.save('T_salary', form)
})

test('if the server has stored a pay run but its answer is lost, the user can add the people anew, and is not asked whether to pay them twice', async () => {
  const { office, saveSheet, settle, run } = await firm(['常', '沈'].map((name) => ({ name })))
  await saveSheet()
  const { lines } = await settle()
  const form = run(structuredClone(lines))
  await office.save('T_salary', form, { isLost: true })
  // The fresh copies carry nothing from the first save, yet they must replace the two stored
  // lines, not add to them.
  form.record.detail = structuredClone(lines)
  await office.save('T_salary', form)
  expect(await find(world.db, 'T_salaryDetail', { sid: form.record._id })).toHaveLength(2)
})

test('a worker reads what pay to expect for a month, and after the pay run what he was paid', async () => {
  const { gid, boss, office, saveSheet, settle, run, idOf } = await firm([
    // This worker's record says that he was hired on the 7th. But he punched in November, so all of December is paid.
    { name: '周', since: december(7), came: [...days(-3, 0), ...days(7, 31)] },
    ...['常', '沈', '罗', '方', '许'].map((name) => ({ name })),
  ])
  // The server finds a worker's record by the user in `name_fid`, so the boss's token now reads
  // the pay of 周.
  await update(world.db, 'T_staff', { _id: idOf('周') }, { name_fid: boss.uid })
  await saveSheet()
  const predicted = async () => {
    // The period ends one second before January and must still pass for a whole month, since
    // `paidLine` ignores any shorter period.
    const period = { gid, startDate: december(1), endDate: december(32) - 1000 }
    return (await world.post('getPredict', period, boss.token)).body.line
  }
  expect(await predicted()).toMatchObject({ amount: 6200 })
  expect(await predicted()).not.toHaveProperty('isPaid')
  const { lines } = await settle()
  const own = { ...lines.find(({ name }: Doc) => name === '周'), boon: 50, amount: 6050 }
  const first = run([own])
  await office.save('T_salary', first)
  expect(await predicted()).toMatchObject({ isPaid: true, bubbDays: 25, boon: 50, amount: 6050 })
  // 周 is already paid by the first run, so the second is saved with that run's id as agreed.
  await office.save('T_salary', run([{ ...own, boon: 0, lead: 0, amount: 70 }]), { agreed: [first.record._id] })
  // Sums are added up, 6050 + 70 = 6120, but of the days the highest number counts, so 25 does not
  // become 50.
  expect(await predicted()).toMatchObject({ bubbDays: 25, boon: 50, amount: 6120 })
})
