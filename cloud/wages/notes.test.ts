import { beforeAll, expect, test } from 'vitest'
import { chinaTime, turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { Office } from '#cloud/posting/testing.ts'
import { insert, update } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

const december = (day: number, hour = 0) => chinaTime(2026, 12, day, hour)
const days = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, at) => from + at).flatMap((day) => [december(day, 8), december(day, 12)])
const salaryDate = december(1)
const job = (salary: number, otherWage?: Doc) => ({ salary, otherWage })
const maker = job(6000)

interface Person {
  name: string
  job?: Doc
  since?: number
  left?: boolean
  came?: number[]
  /** What his position was paid in November. */
  was?: number
}

let world: Awaited<ReturnType<typeof testServer>>

beforeAll(async () => {
  turnClock(chinaTime(2027, 1, 4, 9))
  world = await testServer()
}, 60_000)

let firms = 0
/** A firm that has paid November. */
async function firm(people: Person[]) {
  const boss = await world.person(`boss-${++firms}`)
  const gid = await world.found(boss, '纸鸢盒业')
  const office = new Office(world, boss, gid)
  const store = (tbname: string, ...records: Doc[]) =>
    insert(
      world.db,
      tbname,
      records.map((record) => ({ gid, ...record })),
    )
  const idOf = (name: string) => `${gid}-${name}`
  await store('T_salary', { _id: idOf('november'), salaryDate: december(0) })
  for (const [at, { name, job = maker, since = december(-400), left, came = days(1, 31), was }] of people.entries()) {
    const _id = idOf(name)
    await store('T_wage', { _id, salary: job.salary, minSalary: 0 })
    if (job.otherWage) await store('T_otherWage', { _id, ...job.otherWage })
    if (job.otherWage) await store('T_wageDetail', { sid: _id, productId: _id })
    await store('T_position', { _id, wage_fid: _id })
    const jobNum = String(101 + at)
    await store('T_staff', { _id, name, jobNum, position_fid: _id, up_time: since, state: left ? '3' : '1' })
    await store('T_attData', ...came.map((attTime) => ({ jobNum, attTime })))
    const salary = was ?? job.salary
    const basis = { salary, minSalary: 0 }
    if (since < december(1))
      await store('T_salaryDetail', { sid: idOf('november'), productId: _id, amount: salary, basis })
  }
  const ask = async (name: string) => (await world.post(name, { gid, salaryDate }, boss.token)).body
  const saveSheet = async (isOn = (_: Doc) => true) => {
    const { lines } = await ask('getAttData')
    const detail = lines.filter(isOn)
    const sheet = office.new({ supplier: '生产部', supplier_fid: 'makers', salaryDate, detail })
    await office.save('T_attendance', sheet)
    return sheet
  }
  const run = (detail: Doc[]) => office.new({ structure_fid: 'makers', salaryDate, amount: 1, dueAmount: 1, detail })
  return { gid, boss, office, store, idOf, saveSheet, settle: () => ask('salary'), run }
}

const commission = (endDate: number) => job(6000, { name: '业务抽成', unitPrice: 0.01, endDate })

test('whoever settles a month hears of everybody who may be paid wrongly, and of each once', async () => {
  const { store, idOf, saveSheet, settle } = await firm([
    { name: '常' },
    { name: '方', left: true, came: days(1, 12) },
    { name: '许', left: true, came: days(1, 10) },
    { name: '古', left: true, came: [] },
    { name: '孟', came: [] },
    { name: '秦', came: [], since: december(33) },
    { name: '钱', came: days(33, 34), since: december(33) },
    { name: '辛', job: job(9000), was: 6000 },
    { name: '沈' },
    { name: '白', job: commission(december(15)) },
    { name: '罗', job: commission(december(31, 9)) },
  ])
  await store('T_work', { supplier_fid: idOf('常'), dueAmount: 100, register_date: december(9) })
  const advance = { supplier_fid: idOf('沈'), type: '预支工资', amount: '500', startDate: december(9), audit: '0' }
  await store(
    'T_lendMoney',
    advance,
    { ...advance, amount: 300, startDate: '', register_date: december(31, 23) },
    { ...advance, startDate: december(32) },
    { ...advance, audit: '3' },
    { ...advance, type: '其它' },
  )
  // the other department has made none
  await saveSheet(({ name }) => name !== '许')
  await store('T_attData', ...days(13, 31).map((attTime) => ({ jobNum: 102, attTime })))

  const { lines, msg } = await settle()
  expect(msg.split('\n')).toEqual([
    '已离司且当月没有考勤，未列入：古',
    '已离司且当月考勤没有核算，未列入：许',
    '考勤核算后又有补录，请重新核算：方',
    '当月没有考勤，仍按在职天数计薪：孟',
    '请核对入职时间：秦',
    '固薪与上月不同，整月按新固薪计：辛6000→9000',
    '当月有预支工资，请在“预借”中扣除：沈800',
    '其它待遇已过截止日期，仍在计算：白（业务抽成）',
  ])
  const paid = (all: Doc[]) => Object.fromEntries(all.map(({ name, amount }) => [name, amount]))
  expect(paid(lines)).toMatchObject({ 方: 2400, 孟: 6000, 秦: 0, 钱: 0, 辛: 9000, 白: 6004 })
  await saveSheet()
  const again = await settle()
  expect(paid(again.lines)).toMatchObject({ 方: 6000, 许: 2000 })
  expect(again.msg).not.toMatch(/核算/)
})

test('an ordinary month brings nothing to hear, with punches or without', async () => {
  const people = ['常', '沈', '罗'].map((name): Person => ({ name }))
  const punching = await firm([...people, { name: '新', since: december(15), came: days(15, 31) }])
  await punching.saveSheet()
  expect((await punching.settle()).msg).toBeUndefined()
  const others = await firm(people.map((one) => ({ ...one, came: [] })))
  await others.store('T_attendance', { salaryDate })
  expect((await others.settle()).msg).toBeUndefined()
})

test('of two sheets the one that was saved last counts', async () => {
  const { office, saveSheet, settle } = await firm([{ name: '方', left: true, came: days(1, 12) }, { name: '常' }])
  const first = await saveSheet()
  turnClock(chinaTime(2027, 1, 4, 10))
  await saveSheet()
  turnClock(chinaTime(2027, 1, 4, 11))
  first.record.detail[0].bubbDays = 20
  await office.save('T_attendance', first)
  expect((await settle()).lines[0]).toMatchObject({ name: '方', bubbDays: 20, amount: 4000 })
})

test('whoever settles somebody twice is asked about him, and about nobody whom he has taken out', async () => {
  const { office, saveSheet, settle, run } = await firm(['常', '沈', '罗', '方', '许'].map((name) => ({ name })))
  await saveSheet()
  const { lines } = await settle()
  const only = (...names: string[]) => structuredClone(lines.filter(({ name }: Doc) => names.includes(name)))
  await office.save('T_salary', run(only('罗')))
  const all = run(only('常', '沈', '罗'))
  const question = (names: string) => `元。再存一份会重复计算${names}，是否继续？`
  await expect(office.save('T_salary', all)).rejects.toThrow(question('罗'))
  all.record.detail = only('常', '沈')
  await office.save('T_salary', all)
  // somebody is added to a run that is stored
  all.record.detail.push(...only('罗'))
  await expect(office.save('T_salary', all)).rejects.toThrow(question('罗'))
  await expect(office.save('T_salary', run(only('沈', '方')))).rejects.toThrow(question('沈'))
  await expect(office.save('T_salary', run(only('罗')))).rejects.toThrow(question(''))
  await office.save('T_salary', run(only('方', '许')))
})

test('a settled month shows what was paid, and others what may be expected', async () => {
  const { gid, boss, office, saveSheet, settle, run, idOf } = await firm(
    ['周', '常', '沈', '罗', '方', '许'].map((name) => ({ name })),
  )
  await update(world.db, 'T_staff', { _id: idOf('周') }, { name_fid: boss.uid })
  await saveSheet()
  const predicted = async () => {
    const period = { gid, startDate: december(1), endDate: december(32) - 1000 }
    return (await world.post('getPredict', period, boss.token)).body.line
  }
  expect(await predicted()).toMatchObject({ amount: 6200 })
  expect(await predicted()).not.toHaveProperty('isPaid')
  const { lines } = await settle()
  const own = { ...lines.find(({ name }: Doc) => name === '周'), boon: 50, amount: 6050 }
  await office.save('T_salary', run([own]))
  expect(await predicted()).toMatchObject({ isPaid: true, bubbDays: 31, boon: 50, amount: 6050 })
})
