/*
 * Follows what is left of debts and of delivered pieces while payments and work records are saved,
 * corrected, sent again and deleted. Items are created and settled through the server, and
 * `openOnList` then reads what the user's list of open items shows, so the tests cover both the
 * stored `rest` and the filter. The debt tests run twice, for money that comes in and money that
 * goes out. Each test creates its own debt or delivery, so the amounts don't mix.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { OPEN } from '#model/open-records.ts'
import type { Doc } from '#model/request.ts'
import { findOne, insert, update } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { Office, type Person, type World } from './testing.ts'

let world: World, boss: Person, office: Office
const partner = { supplier: '云朵烘焙', supplier_fid: 'partner' }

beforeAll(async () => {
  world = await testServer()
  boss = await world.person('boss')
  office = new Office(world, boss, await world.foundCompany(boss, '甲公司'))
  const { gid } = office
  await insert(world.db, 'T_Product', [{ _id: 'bag', name: '布袋', unit: '只', gid }])
  await insert(world.db, 'T_groupBook', [{ _id: 'partner', nickname: '云朵烘焙', gid }])
  await insert(world.db, 'T_staff', [{ _id: 'worker', name: '沈秋分', gid }])
})

/** `used` and `rest` of a record, if the list of open debts or unpaid pieces still shows it. */
const openOnList = async (tbname: string, _id: string) => {
  const { data = [] } = await boss.ask(tbname, 'ChaXun', { matchObj: { ...OPEN, _id, gid: office.gid } })
  // An item that is off the list gives undefined. One that is listed but was never settled gives
  // [0, null], since its missing fields are filled in here.
  return data.map(({ used = 0, rest }) => [used, rest ?? null])[0]
}

// The second column is the table of the debts, the third the table of the vouchers that settle
// them.
describe.each([
  ['customers', 'T_outProduct', 'T_inMoney'],
  ['the company', 'T_inProduct', 'T_outMoney'],
])('debts of %s', (_, items, money) => {
  const storeDebt = async (dueAmount: unknown) =>
    (await office.save(items, office.new({ ...partner, names: '五月', dueAmount, detail: [] }))).id
  const line = (item: Doc | undefined, amount: unknown): Doc => ({
    productId: { ...item },
    quantity: '1',
    unit: '笔',
    unitPrice: amount,
    amount,
  })
  const itemNow = (_id: string) => findOne(world.db, items, { _id })
  // The debt is read just before the save, because the server refuses a line whose view of the
  // debt is out of date. The form is returned so that a test can change and save it again.
  const pay = async (_id: string, amount: unknown, more: Doc = {}) => {
    const form = office.new({ ...partner, detail: [line(await itemNow(_id), amount)], ...more })
    return { ...(await office.save(money, form)), form }
  }

  test('a debt that is paid in part stays open until the rest is paid or let off, and opens again when a payment is deleted', async () => {
    const id = await storeDebt(5500)
    const firstReceipt = await pay(id, 3000)
    expect(firstReceipt.messages).toEqual(['还差2500，仍列为未结'])
    // The save also refreshes the debt inside the form, so the user can go on editing without
    // loading it again.
    expect(firstReceipt.form.record.detail[0].productId).toMatchObject({ used: 1, rest: 2500 })
    expect(await openOnList(items, id)).toEqual([1, 2500])
    await expect(office.remove(items, id)).rejects.toThrow('已经被使用')

    const secondReceipt = await pay(id, 2500, { discount: 500 })
    expect([secondReceipt.messages, await openOnList(items, id)]).toEqual([[], undefined])
    // The discount lowers the money received to 2000, but the line still settles 2500 of the debt.
    expect(await findOne(world.db, money, { _id: secondReceipt.id })).toMatchObject({ amount: 2500, dueAmount: 2000 })
    await expect(pay(id, 1)).rejects.toThrow('第1项已经被其它记录使用')

    Object.assign(secondReceipt.form.record.detail[0], { unitPrice: 1000.55, amount: 1000.55 })
    expect((await office.save(money, secondReceipt.form)).messages).toEqual(['还差1499.45，仍列为未结'])
    // Nothing has changed since the last save, so the note is not repeated.
    expect((await office.save(money, secondReceipt.form)).messages).toEqual([])
    // 5500 - 3000 - 1000.55 = 1499.45. `used` is 1 although two receipts settle the debt, so it is
    // not a count of them.
    expect(await openOnList(items, id)).toEqual([1, 1499.45])
    Object.assign(secondReceipt.form.record.detail[0], { unitPrice: 4000, amount: 4000 })
    // Available to this line are the 1499.45 left and its own earlier 1000.55, together 2500. 4000
    // is more, which raises one question.
    expect(await office.saveAndAgree(money, secondReceipt.form)).toHaveLength(1)
    expect(await openOnList(items, id)).toBeUndefined()
    await office.remove(money, firstReceipt.id)
    // 5500 - 4000 = 1500. The overpayment has to be remembered: if the rest had been cut off at 0,
    // giving back 3000 would show 3000.
    expect(await openOnList(items, id)).toEqual([1, 1500])
    await office.remove(money, secondReceipt.id)
    // Without any payment the debt is back in its first state, and only then can it be deleted.
    expect(await openOnList(items, id)).toEqual([0, null])
    await office.remove(items, id)
  })

  test('if two users save receipts for the same debt at the same time, the server refuses one and says what is left of the debt', async () => {
    const id = await storeDebt(5500)
    // Read once for both forms, so both users start from the same view of the debt.
    const item = await itemNow(id)
    const form = () => office.new({ ...partner, detail: [line(item, 3000)] })
    const outcomes = await Promise.allSettled([office.save(money, form()), office.save(money, form())])
    expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
    const refusedSave = outcomes.find((one): one is PromiseRejectedResult => one.status === 'rejected')
    // The loser still believes that nothing was paid, while 5500 - 3000 = 2500 is left now.
    expect(String(refusedSave?.reason)).toContain('第1项的未结额已改为2500：')
    expect(await openOnList(items, id)).toEqual([1, 2500])

    // the form of the first receipt does not know yet that the second one has settled the rest of the debt
    const firstReceipt = await pay(id, 500)
    // 500 and 2000 use up the 2500 that was left, so the first form, which saw 2000 after its own
    // save, is out of date.
    const secondReceipt = await pay(id, 2000)
    Object.assign(firstReceipt.form.record.detail[0], { unitPrice: 2500, amount: 2500 })
    await expect(office.save(money, firstReceipt.form)).rejects.toThrow('第1项的未结额已改为0')
    await office.remove(money, secondReceipt.id)
  })

  // The sign matters: a refund of -30 brings -100 to -70, but a payment of 30 goes the other way
  // and leaves -100 as it is. 0.3 - 0.1 must give 0.2, not the 0.19999999999999998 of plain
  // subtraction, and amounts stored as text are reckoned as numbers.
  test.each([
    ['a debt of -100 for returned goods after a refund of 30: -70', -100, -30, -70],
    ['a debt of -100 for returned goods after a payment of 30: -100', -100, 30, -100],
    ['a debt with cents', 0.3, 0.1, 0.2],
    ['a debt that is stored as text', '100.50', '0.5', 100],
  ])('the list of open debts shows what is left of %s', async (_, due, amount, left) => {
    const id = await storeDebt(due)
    await pay(id, amount)
    expect(await openOnList(items, id)).toEqual([1, left])
  })

  test('a delivery that costs nothing is not open', async () => {
    // Zero as a number, zero as text and an empty amount must all stay off the list.
    for (const due of [0, '0', '']) expect(await openOnList(items, await storeDebt(due))).toBeUndefined()
  })

  test('a user whose phone got no answer to his save still reads what is left of the debt', async () => {
    const id = await storeDebt(100)
    const form = office.new({ ...partner, detail: [line(await itemNow(id), 40)] })
    // The voucher is stored although the phone gets no answer, so the note must still be available
    // when it asks later.
    await office.save(money, form, { isLost: true })
    expect((await office.askForLostAnswer(money, form)).messages).toEqual(['还差60，仍列为未结'])
  })

  test('an old debt whose record has no `rest` counts as settled until a user changes the amount of its payment', async () => {
    const id = await storeDebt(100)
    const { form } = await pay(id, 40)
    // Puts the debt into the state of an old record: `used` stays set, but nothing tells how much
    // is left.
    await update(world.db, items, { _id: id }, { rest: null })
    // A new name leaves the settled amount alone, so this save must not reopen the debt.
    form.record.names = '月结'
    await office.save(money, form)
    expect(await openOnList(items, id)).toBeUndefined()
    // The form takes over the debt as it is stored now, because a line that settles more is
    // compared with the present `rest`. Reckoning then starts from the full amount: 100 - 50 = 50.
    Object.assign(form.record.detail[0], { productId: await itemNow(id), unitPrice: 50, amount: 50 })
    await office.save(money, form)
    expect(await openOnList(items, id)).toEqual([1, 50])
  })

  test('when a user changes a line of a receipt, the server reckons what is left of the debt, and ignores a `rest` that he sends', async () => {
    const id = await storeDebt(100)
    const { form } = await pay(id, 100)
    const [{ _id }] = form.record.detail
    const write = (tbname: string, _id: string, contentObj: Doc) =>
      boss.ask(tbname, 'XiuGai', { matchObj: { _id, gid: office.gid }, contentObj })
    // This writes to the line directly and not through its voucher, and the debt must follow: 100
    // - 70 = 30. The table name is the same in both runs of the suite.
    await write('T_inMoneyDetail', _id, { amount: 70 })
    expect(await openOnList(items, id)).toEqual([1, 30])
    await write(items, id, { rest: 0, names: '六月' })
    // The second attempt sends the whole stored debt back as a voucher, again with a `rest` of 0.
    await office.save(items, office.new({ ...(await itemNow(id)), rest: 0, detail: [] }))
    expect(await openOnList(items, id)).toEqual([1, 30])
  })

  test('two programs change the same line of a receipt at the same time: the rest of the debt fits the stored line', async () => {
    const id = await storeDebt(100)
    const { form } = await pay(id, 100)
    const matchObj = { _id: form.record.detail[0]._id, gid: office.gid }
    const change = (amount: number) => boss.ask('T_inMoneyDetail', 'XiuGai', { matchObj, contentObj: { amount } })
    // Either change may come last, and a wrong order shows only now and then, hence ten rounds.
    for (let times = 0; times < 10; times++) {
      await Promise.all([change(70), change(100)])
      const { amount } = (await findOne(world.db, 'T_inMoneyDetail', matchObj))!
      // What is expected depends on the line that won: 100 settles the debt and takes it off the
      // list, 70 leaves 30.
      expect(await openOnList(items, id)).toEqual(amount === 100 ? undefined : [1, 30])
    }
  })
})

test('delivered pieces stay on the list of open work until workers were paid for all of them', async () => {
  const sold = { productId: { _id: 'bag' }, quantity: 1500, unit: '只', unitPrice: 2, amount: 3000 }
  const delivery = office.new({ ...partner, detail: [sold] })
  const { id: sid } = await office.save('T_outProduct', delivery)
  const { _id } = (await findOne(world.db, 'T_outDetail', { sid }))!
  const work = async (quantity: number) => {
    // Read again for each call, since every work record changes what is left of the pieces.
    const productId = await findOne(world.db, 'T_outDetail', { _id })
    const line = { productId, quantity, unit: '只', unitPrice: 0.5, amount: quantity / 2 }
    return office.save('T_work', office.new({ supplier: '沈秋分', supplier_fid: 'worker', detail: [line] }))
  }
  const firstWork = await work(600)
  expect(firstWork.messages).toEqual(['还差900，仍列为未结'])
  expect(await openOnList('T_outDetail', _id)).toEqual([1, 900])
  await work(400)

  const corrected = await office.open('T_outProduct', 'T_outDetail', 'T_Product', sid)
  corrected.record.detail[0].quantity = 1600
  await office.save('T_outProduct', corrected)
  // 1600 delivered less the 600 and 400 paid for leaves 600: the correction adds its difference of
  // 100 to the 500 that were open.
  expect(await openOnList('T_outDetail', _id)).toEqual([1, 600])
  expect((await work(600)).messages).toEqual([])
  expect(await openOnList('T_outDetail', _id)).toBeUndefined()
  await office.remove('T_work', firstWork.id)
  // Deleting the first work record gives back its own 600 pieces, though later records have
  // settled the others.
  expect(await openOnList('T_outDetail', _id)).toEqual([1, 600])
})

test('a program corrects how many pieces were delivered: those for which no worker was paid are open again', async () => {
  const typed = { name: '贺卡', quantity: 100, unit: '张', amount: 50 }
  const { id: sid } = await office.save('T_outProduct', office.new({ ...partner, detail: [typed] }))
  const delivered = (await findOne(world.db, 'T_outDetail', { sid }))!
  const work = { productId: delivered, quantity: 100, unit: '张', unitPrice: 0.5, amount: 50 }
  await office.save('T_work', office.new({ supplier: '沈秋分', supplier_fid: 'worker', detail: [work] }))
  const { _id } = delivered
  expect(await openOnList('T_outDetail', _id)).toBeUndefined()
  // The pieces were fully paid for and off the list, so the direct change has to reopen them with
  // 120 - 100 = 20.
  await boss.ask('T_outDetail', 'XiuGai', { matchObj: { _id, gid: office.gid }, contentObj: { quantity: 120 } })
  expect(await openOnList('T_outDetail', _id)).toEqual([1, 20])
})
