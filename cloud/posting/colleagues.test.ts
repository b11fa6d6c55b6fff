/*
 * Checks which notes a user reads in the answer to a save or deletion: on a stock counted since, a
 * colleague's equal voucher, an advance, a later settlement, or work paid in another month. The
 * tests share one company and one clock, which they turn forward, so they run in order. `clerk`
 * and `clerkWhoSeesNothing` differ only in the right to look. Each test has its own partners, so
 * that its vouchers don't show up as duplicates or advances in another.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SEEN_ADVANCES } from '#model/advances.ts'
import { chinaTime, DAY, now, turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { findOne, insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { Office, type Person, type World } from './testing.ts'

let world: World, boss: Person, office: Office, clerk: Office, clerkWhoSeesNothing: Office
const [IN, OUT] = ['T_inProduct', 'T_outProduct']

beforeAll(async () => {
  turnClock(chinaTime(2026, 3, 9, 8))
  world = await testServer()
  boss = await world.person('boss')
  const gid = await world.foundCompany(boss, '甲公司')
  office = new Office(world, boss, gid)
  // Without `look` a user can still save and delete, but the server must not tell him of vouchers
  // that he can't see.
  const hire = async (name: string, look: boolean) => {
    const person = await world.person(name)
    const rights = { look, add: true, edit: true, del: true }
    await world.employ(boss, gid, person, { T_outProduct: rights, T_inMoney: rights })
    return office.by(person)
  }
  const partners = ['甲', '乙', '丁', '丙 T_inMoney', '丙 T_outMoney']
  const people = (names: string[]) => names.map((_id) => ({ _id, nickname: _id, name: _id, gid }))
  await insert(world.db, 'T_groupBook', people(partners))
  await insert(world.db, 'T_staff', people(['沈秋分']))
  ;[clerk, clerkWhoSeesNothing] = [await hire('clerk', true), await hire('blind', false)]
})
afterAll(() => turnClock())

const line = (productId: unknown, quantity: number, unitPrice = 1): Doc => ({
  productId,
  quantity,
  unit: '把',
  unitPrice,
  amount: quantity * unitPrice,
})
const about = (supplier: string, more: Doc) => ({ supplier, supplier_fid: supplier, ...more })

test('if goods were counted after a delivery, a user who corrects or deletes the delivery reads how the stock changes', async () => {
  const goods = { name: '菜刀31', unit: '把', existCount: 100, gid: office.gid }
  const [_id] = (await insert(world.db, 'T_Product', [goods])).ids as [string]
  const count = (contentObj: Doc) => boss.ask('T_Product', 'XiuGai', { matchObj: { _id, gid: office.gid }, contentObj })
  const stock = async () => (await findOne(world.db, 'T_Product', { _id }))!.existCount
  const form = office.new(about('甲', { detail: [line({ _id }, 50)] }))
  await office.save(OUT, form)
  turnClock(now() + DAY)
  // a request that changes only the price can't claim that the stock was counted
  await count({ unitPrice: 3, counted_time: 9e15 })
  // The first save took 50 from 100. This one books only the difference of 2, so the stock falls
  // to 48, and nobody has counted it since the delivery.
  form.record.detail[0].quantity = 52
  expect((await office.save(OUT, form)).messages).toEqual([])
  // The number stays the same, but the delivery now lies before a count, so the next correction,
  // 48 - 50 = -2, needs a note.
  await count({ existCount: 48 })
  form.record.detail[0].quantity = 102
  const countNote = (from: number, to: number) => [
    `存量变动：菜刀31由${from}变为${to}。商品在本单之后盘点或改过，请核对`,
  ]
  expect((await office.save(OUT, form)).messages).toEqual(countNote(48, -2))
  expect((await office.save(OUT, form)).messages).toEqual([])
  turnClock(now() + DAY)
  // Made after the count, so its piece can go out and come back, from -2 to -3 to -2, without a
  // note.
  const laterDelivery = office.new(about('乙', { detail: [line({ _id }, 1)] }))
  await office.save(OUT, laterDelivery)
  expect((await office.remove(OUT, laterDelivery.record._id)).messages).toEqual([])
  expect((await office.remove(OUT, form.record._id)).messages).toEqual(countNote(-2, 100))
  expect(await stock()).toBe(100)
})

test('a user enters the same invoice as a colleague: the answer to his save warns him', async () => {
  const invoice = (more: Doc = {}) => office.new(about('丁', { names: '五月', dueAmount: 500, detail: [], ...more }))
  const hers = invoice({ nickname: '小满' })
  await office.save(OUT, hers)
  const { outNumber } = hers.record
  // a user gets no warning if he has entered the first invoice himself, or may not see it
  for (const who of [office, clerkWhoSeesNothing]) {
    const sameInvoice = invoice()
    expect((await who.save(OUT, sameInvoice)).messages).toEqual([])
    // If this copy stayed, the clerk's search below could find it instead of hers, and name the
    // wrong number.
    await who.remove(OUT, sameInvoice.record._id)
  }
  const his = invoice({ dueAmount: 400 })
  expect((await clerk.save(OUT, his)).messages).toEqual([])
  // The new sum differs from the stored 400, so the server searches again; `toNumber` lets the
  // text match her 500.
  his.record.dueAmount = '500'
  const sameInvoiceInWords = `客户和金额相同的一单小满`
  expect((await clerk.save(OUT, his)).messages).toEqual([
    `${sameInvoiceInWords}已录过，请核对是否重复：${outNumber} 五月`,
  ])
  expect((await clerk.save(OUT, his)).messages).toEqual([])
  expect((await clerk.remove(OUT, his.record._id)).messages).toEqual([`${sameInvoiceInWords}还在：${outNumber} 五月`])
  // The search reaches less than 7 days back from the new voucher, so hers is now too old to
  // count.
  turnClock(now() + 8 * DAY)
  expect((await clerk.save(OUT, invoice())).messages).toEqual([])
})

test.each([
  ['收款', OUT, 'T_inMoney'],
  ['付款', IN, 'T_outMoney'],
])('a user who settles a debt reads of an advance that his form has not shown: %s', async (title, items, money) => {
  const partner = `丙 ${money}`
  const pay = (more: Doc) => office.new(about(partner, { ...more }))
  // Saves a new debt for each call, since the server refuses to pay one twice. The line pays it in
  // full: one piece at the price `dueAmount`.
  const debtLine = async (dueAmount: number) => {
    const { id } = await office.save(items, office.new(about(partner, { dueAmount, detail: [] })))
    return line(await findOne(world.db, items, { _id: id }), 1, dueAmount)
  }
  const settle = async (more: Doc = {}) => pay({ names: '结清', type: '货款', detail: [await debtLine(3265)], ...more })
  await office.save(money, await settle())
  turnClock(now() + DAY)
  // the partner has paid a debt with the same transfer: that part is no advance
  const advance = pay({ type: '自定义', detail: [await debtLine(300), { name: '定金', ...line('', 1, 2000) }] })
  expect((await office.save(money, advance)).messages).toEqual([])
  // The clock was set to 8 in the morning in China, midnight in UTC, and moves by whole days, so
  // both calendars give the same date.
  const day = new Date(now()).toISOString().slice(5, 10)
  turnClock(now() + DAY)
  const settlement = await settle()
  expect((await office.save(money, settlement)).messages).toEqual([`${day}另有自定义${title}2000元，请核对是否已抵扣`])
  await office.remove(money, settlement.record._id)
  // The form says that it has shown this advance, so `noteAdvances` leaves it out. `fieldsOf`
  // drops the list before the record is stored.
  const settlementWithKnownAdvance = await settle({ [SEEN_ADVANCES]: [advance.record._id] })
  expect((await office.save(money, settlementWithKnownAdvance)).messages).toEqual([])
  expect(await findOne(world.db, money, { _id: settlementWithKnownAdvance.record._id })).not.toHaveProperty(
    SEEN_ADVANCES,
  )
  expect((await office.remove(money, advance.record._id)).messages).toEqual([
    '本单之后已结算过，可能抵扣了本单，请核对：结清',
  ])
})

test('a user who enters last month’s work reads that it is paid with this month’s wages', async () => {
  turnClock(chinaTime(2026, 4, 1, 9))
  // `up_time` is the day of the work, but wages go by the day of entry, 1 April, so work of 30
  // March counts for April.
  const work = (up_time: number) =>
    office.new(about('沈秋分', { up_time, type: '自定义', detail: [{ name: '打磨', ...line('', 10) }] }))
  const lateWork = work(chinaTime(2026, 3, 30, 18))
  expect((await office.save('T_work', lateWork)).messages).toEqual(['2026-03的记工计入2026-04的工资'])
  lateWork.record.remark = '补记'
  expect((await office.save('T_work', lateWork)).messages).toEqual([])
  expect((await office.save('T_work', work(now()))).messages).toEqual([])
})
