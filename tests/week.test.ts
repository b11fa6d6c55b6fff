/** A company's week: after each step the open items and sums match a book on paper. */
import { expect, test } from 'vitest'
import type { Doc } from '#model/request.ts'
import { loseAnswers } from './browser.ts'
import type { Phone } from './browser.ts'
import { pauseToRead, swipeAndTap } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()

const PRICE = 10
const IN_STOCK = 1000
/**
 * A line of the paper book. quantity times PRICE minus discount is what the customer owes, so
 * discount is an amount of money and may exceed the price: 3 pieces with a discount of 50 give
 * -20.
 */
interface Delivery {
  customer: string
  names: string
  quantity: number
  discount: number
  /**
   * Expected as used 1 on the T_outProduct record, while isWorkPaid is expected on its T_outDetail
   * line. The two change independently, so a delivery can have its piece work paid and still be
   * open for the customer.
   */
  isPaid?: boolean
  isWorkPaid?: boolean
}
const paper: Delivery[] = [
  { customer: '木棉文具', names: '周一一批', quantity: 4, discount: 0 },
  { customer: '木棉文具', names: '周一二批', quantity: 6, discount: 0.55 },
  { customer: '云朵烘焙', names: '周二', quantity: 3, discount: 0 },
  { customer: '橙子玩具', names: '周三', quantity: 5, discount: 0 },
  { customer: '橙子玩具', names: '周三退差价', quantity: 3, discount: 50 },
]
const owed = ({ quantity, discount }: Delivery) => quantity * PRICE - discount
const total = (numbers: number[]) => numbers.reduce((sum, one) => sum + one, 0)
/**
 * Customers without an open delivery drop out, so the result has as many entries as the list
 * should have cards: three at first, then two, then one.
 */
const byCustomer = () =>
  ['木棉文具', '云朵烘焙', '橙子玩具'].flatMap((customer) => {
    const open = paper.filter((one) => one.customer === customer && !one.isPaid)
    return open.length ? [{ customer, due: total(open.map(owed)), count: open.length }] : []
  })

const openItems = (side: string) => `${GROUP}/finance/${side}/ListNoEnd?NoEndId=${gid}&back=1`
/**
 * hasText matches any part of a card's text, so the text must fit a single card before a click;
 * '周三' would also find '周三退差价'.
 */
const card = ({ shown }: Phone, text: string) => shown().locator('.record-card.is-normal', { hasText: text })
const linesOf = (who: Phone, text: string) => card(who, text).locator('p').allTextContents()

/**
 * The records are read once, without polling, so a caller must first wait until its step is saved,
 * and must update paper to match.
 */
async function checkAgainstPaper(clerk: Phone) {
  const { find, first } = office.boss
  // A missing used counts as 0. Sorting makes the comparison independent of the order in which the
  // records come back.
  const marks = (records: Doc[]) => records.map(({ names, used }) => `${names} ${Number(used) || 0}`).sort()
  const deliveries = await find('T_outProduct', { gid })
  expect(marks(deliveries)).toEqual(paper.map((one) => `${one.names} ${one.isPaid ? 1 : 0}`).sort())
  for (const one of paper)
    expect(deliveries.find(({ names }) => names === one.names)).toMatchObject({ dueAmount: owed(one) })
  // A detail line is named after its delivery, which it points to with sid, so that lines and
  // deliveries can be compared with the same paper entries.
  const lines = (await find('T_outDetail', { gid })).map(({ sid, used }) => ({
    names: deliveries.find(({ _id }) => _id === sid)!.names,
    used,
  }))
  expect(marks(lines)).toEqual(paper.map((one) => `${one.names} ${one.isWorkPaid ? 1 : 0}`).sort())
  const delivered = total(paper.map(({ quantity }) => quantity))
  // Payments and piece work must leave the stock alone: it stays at 1000 - 21 = 979 in each check.
  expect(await first('T_Product', { name: '礼盒', gid })).toMatchObject({ existCount: IN_STOCK - delivered })

  await clerk.open(openItems('inMoney'))
  await expect.poll(clerk.titles).toHaveLength(byCustomer().length)
  for (const { customer, due, count } of byCustomer())
    await expect
      .poll(() => linesOf(clerk, customer))
      .toEqual(expect.arrayContaining([`未结总额:${due}`, `未结单数:${count}`]))
}

async function deliver(clerk: Phone, { customer, names, quantity, discount }: Delivery) {
  await clerk.open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await clerk.field('supplier').click()
  await pauseToRead()
  await card(clerk, customer).click()
  await clerk.tap('增加明细')
  await card(clerk, '礼盒').locator('.quantity-box .van-field input').fill(String(quantity))
  await clerk.tap('确定')
  await clerk.input('discount').fill(String(discount))
  await clerk.input('names').fill(names)
  await clerk.tap('保存')
  // The question comes up when the discount exceeds the price, here just for the last delivery (50
  // against 30). Waiting for it at the others would fail.
  if (discount > quantity * PRICE) await clerk.answer('确定')
  await waitUntilClosed(clerk)
}

const waitUntilClosed = (who: Phone) => expect.poll(who.route).not.toContain('/Edit')

/**
 * Fits a payment that leaves nothing to ask about. Where open items remain or an amount has
 * changed, the dialogs differ and the tests go through the steps themselves.
 */
async function settle(who: Phone, said: string) {
  await who.command('确定')
  await who.answer('确定标记')
  await who.says(said)
  await who.answer('确定')
}

/**
 * Changes the shared paper, so it belongs after the payment has succeeded and before the next
 * check.
 */
const markAsPaid = (customer: string) => {
  for (const one of paper) if (one.customer === customer) one.isPaid = true
}

test('a clerk books a week of deliveries, receipts and piece work without the right to see payments', async () => {
  const { boss } = office
  const { _id, permission } = (await boss.first('T_position', { jobName: '员工', gid }))!
  const rights: Doc = { T_outMoney: { look: false, add: false, edit: false, del: false }, T_work: { del: true } }
  // Tables that rights doesn't name keep their permissions, since spreading undefined adds
  // nothing. For T_work just del is replaced; the clerk needs it to delete the piece work at the
  // end.
  const changed = permission.map((one: Doc) => ({ ...one, permission: { ...one.permission, ...rights[one.tbname] } }))
  await boss.change('T_position', _id, { permission: changed })
  // The Set keeps a customer with two deliveries from being stored twice.
  for (const nickname of new Set(paper.map(({ customer }) => customer)))
    await boss.store('T_groupBook', { nickname, groupCode: nickname })
  await boss.store('T_Product', { name: '礼盒', unit: '个', unitPrice: PRICE, isStatistics: '1', existCount: IN_STOCK })

  const clerk = await office.clerk.phone()
  for (const one of paper) await deliver(clerk, one)
  await checkAgainstPaper(clerk)

  await card(clerk, '木棉文具').tap()
  await pauseToRead()
  await card(clerk, '周一一批').tap()
  await clerk.tap('全选')
  await settle(clerk, '收款完成！')
  markAsPaid('木棉文具')
  await checkAgainstPaper(clerk)
  const receipt = { supplier: '木棉文具', amount: 99.45, dueAmount: 99.45 }
  // Matching against an array also checks its length, so a second receipt would fail here. The
  // amount is 40 + 59.45.
  expect(await boss.find('T_inMoney', { gid })).toMatchObject([receipt])

  // the receipt gets another name, and keeps its amounts to the cent
  await clerk.open(`${GROUP}/finance/inMoney/List?id=${gid}&back=1`)
  await card(clerk, '木棉文具').tap()
  await expect.poll(() => clerk.shown().locator('.field-line').count()).toBe(2)
  await clerk.shown().locator('.field-line', { hasText: '59.45' }).tap()
  // Emptying the quantity of a line must not recalculate its amount: the receipt is expected to
  // stay at 99.45 after saving.
  await clerk.field('quantity').locator('input').fill('')
  await clerk.tap('确定')
  await clerk.field('names').locator('textarea').fill('一周货款')
  await clerk.save()
  await expect.poll(() => boss.find('T_inMoney', { names: '一周货款' })).toMatchObject([receipt])

  // One delivery is worth -20, since its discount is larger than its price. The receipt does not subtract these 20.
  await clerk.open(openItems('inMoney'))
  // Holding the card for 700 ms selects the customer as a whole, without opening the list of
  // deliveries as the tap above did.
  await card(clerk, '橙子玩具').click({ delay: 700 })
  await settle(clerk, '收款完成！')
  // Both deliveries count as paid, including the one worth -20, although the receipt shows 50 and
  // not 30.
  markAsPaid('橙子玩具')
  await checkAgainstPaper(clerk)
  expect(await boss.first('T_inMoney', { supplier: '橙子玩具' })).toMatchObject({ amount: 50, dueAmount: 50 })

  await clerk.open(`${GROUP}/production/work/ListWait?waitId=${gid}&back=1`)
  // Several waiting lines can show the same product, and Playwright refuses to tap a locator that
  // matches more than one element.
  await card(clerk, '礼盒').first().tap()
  await clerk.tap('全选')
  await clerk.command('确定')
  await clerk.field('supplier').click()
  await card(clerk, '体验用户').click()
  await clerk.field('names').locator('textarea').fill('一周计件')
  await clerk.save()
  await expect.poll(() => boss.find('T_work', { gid })).toHaveLength(1)
  for (const one of paper) one.isWorkPaid = true
  await checkAgainstPaper(clerk)
  const [shareOfPrice, leastPay] = [0.25, 7.5]
  // Each delivery earns a quarter of its price, but at least 7.5: 10 + 15 + 7.5 + 12.5 + 7.5 =
  // 52.5. The discount plays no part.
  const pay = total(paper.map(({ quantity }) => Math.max(quantity * PRICE * shareOfPrice, leastPay)))
  expect(await boss.first('T_work', { gid })).toMatchObject({ amount: pay, dueAmount: pay })

  await clerk.open(`${GROUP}/production/work/List?id=${gid}&back=1`)
  const row = clerk.shown().locator('.record-row', { hasText: '一周计件' })
  await swipeAndTap(clerk.page, row, '删除')
  await clerk.answer('确定')
  await clerk.says('项删除成功!')
  // Deleting the piece work must open its lines again, while the customers' payments stay as they
  // are.
  for (const one of paper) one.isWorkPaid = false
  await checkAgainstPaper(clerk)
  // the server’s question about the large discount has the status 409, which the browser logs as an error
  expect(clerk.errors).toEqual([expect.stringContaining('409')])
})

test('a supplier is paid what his deliveries are worth now, and not what the list showed before', async () => {
  const { boss, clerk, mine } = office
  const supplier = '松针纸业'
  const supplier_fid = await boss.store('T_groupBook', { nickname: supplier })
  const store = (record: Doc) => clerk.save('T_inProduct', record)
  const bought = { supplier, supplier_fid, detail: [] }
  const { id, record } = await store({ ...bought, names: '白卡', dueAmount: 100 })
  await store({ ...bought, names: '牛皮', dueAmount: 40 })

  await mine.open(openItems('outMoney'))
  await card(mine, supplier).click({ delay: 700 })
  await mine.command('确定')
  await mine.page.locator('.van-dialog', { hasText: `${supplier} 140元` }).waitFor()
  // The price rises from 100 to 130 while the dialog still shows 140, so the confirmation rests on
  // an outdated sum. The payment must then fail as a whole, even for the unchanged 40, and the
  // list must show 130 + 40 = 170.
  await store({ ...bought, ...record, _id: id, names: '白卡', dueAmount: 130 })
  await mine.answer('确定标记')
  await mine.says('付款完成0项，1项未完成！')
  await mine.answer('确定')
  await expect.poll(() => linesOf(mine, supplier)).toContain('未结总额:170')
  expect(await boss.find('T_outMoney', { gid })).toEqual([])

  await card(mine, supplier).tap()
  await card(mine, '白卡').tap()
  // The record is read afresh, because the one returned by the first save is outdated by now. This
  // time the amount changes after the item was selected in the supplier's own list.
  await store({ ...bought, ...(await boss.first('T_inProduct', { _id: id })), detail: [], dueAmount: 135.5 })
  await mine.command('确定')
  await mine.answer('确定标记')
  await mine.says('第1项的金额已改为135.5')
  await expect.poll(() => card(mine, '白卡').textContent()).toContain('135.5')
  // The item has to be tapped again after its amount was corrected; the payment then uses 135.5.
  await card(mine, '白卡').tap()
  await settle(mine, '付款完成！')
  expect(await boss.find('T_outMoney', { gid })).toMatchObject([{ amount: 135.5, dueAmount: 135.5 }])
  expect(await boss.find('T_inProduct', { supplier, used: 1 })).toMatchObject([{ names: '白卡', existCount: -1 }])
})

test('a user who marks twelve deliveries as paid gets a receipt for ten, and is asked about the other two; a lost answer makes no second receipt', async () => {
  const { boss, mine } = office
  const supplier = '新桥书局'
  const supplier_fid = await boss.store('T_groupBook', { nickname: supplier })
  // The amounts 1 to 12 add up to 78. Ten of them making 75 leaves 3, which can only be 1 + 2, so
  // the sums reveal which two stay open.
  for (let dueAmount = 1; dueAmount <= 12; dueAmount++)
    await boss.save('T_outProduct', { supplier, supplier_fid, names: `第${dueAmount}批`, dueAmount, detail: [] })
  await mine.open(openItems('inMoney'))
  await card(mine, supplier).click({ delay: 700 })
  const reconnect = await loseAnswers(mine.page, '**/fn/setSave')
  await mine.command('确定')
  await mine.answer('确定标记')
  await mine.says('没有收到答复，可能已经保存')
  reconnect()
  // The same payment is sent again after the connection is back. The checks below expect one
  // receipt with ten lines, whether or not the first attempt was saved.
  await mine.command('确定')
  await mine.page.locator('.van-dialog', { hasText: `${supplier} 本次10单 75元（未结共12单 78元）` }).waitFor()
  await mine.answer('确定标记')
  await mine.page.locator('.van-dialog', { hasText: `收款完成！ 还有未结的，是否继续？ ${supplier} 3元` }).waitFor()
  // Declines to go on with the remaining two, which must therefore still be listed as open.
  await mine.answer('完成')
  await expect.poll(() => linesOf(mine, supplier)).toEqual(expect.arrayContaining(['未结总额:3', '未结单数:2']))
  const receipts = await boss.find('T_inMoney', { supplier })
  expect(receipts).toMatchObject([{ amount: 75 }])
  expect(await boss.find('T_inMoneyDetail', { sid: receipts[0]!._id })).toHaveLength(10)
})
