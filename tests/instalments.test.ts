/** Customers pay in parts, and workers share the pieces of a delivery: lists and forms show what is left to pay. */
import { expect, test } from 'vitest'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()

/**
 * A form counts as saved only once the app has left it. A page opened earlier could be replaced
 * when the form closes.
 */
const waitUntilClosed = () => expect.poll(office.mine.route).not.toContain('/Edit')

test('after a part payment the user is told what is left, and sees it on every list and form', async () => {
  const { boss, mine } = office
  const { open, field, tap, says, card, input } = mine
  const fillIn = (id: string, text: string) => input(id).fill(text)
  const supplier = '木棉文具'
  const supplier_fid = await boss.store('T_groupBook', { nickname: supplier })
  const bag = await boss.store('T_Product', { name: '布袋', unit: '只', unitPrice: 5.5, existCount: 5000 })
  // 1000 pieces at 5.5 make the 5500 from which the sums below start.
  const line = { productId: { _id: bag }, quantity: 1000, unit: '只', unitPrice: 5.5, amount: 5500 }
  await boss.save('T_outProduct', { supplier, supplier_fid, names: '开学一批', detail: [line] })

  await open(`${GROUP}/finance/inMoney/Edit?id=${gid}&back=1`)
  await field('supplier').click()
  await card(supplier).first().click()
  await tap('增加明细')
  await card('开学一批').first().click()
  await expect.poll(() => input('unitPrice').inputValue()).toBe('5500')
  // In a receipt `unitPrice` and `amount` of a line follow each other: 3500 typed into the first
  // appears in the second, and 3000 typed into the second comes back to the first. The line ends
  // at 3000, whichever field was filled last.
  await fillIn('unitPrice', '3500')
  await expect.poll(() => input('amount').inputValue()).toBe('3500')
  await fillIn('amount', '3000')
  await expect.poll(() => input('unitPrice').inputValue()).toBe('3000')
  await mine.command('确定')
  await fillIn('names', '首付')
  await tap('保存')
  // 5500 due less the 3000 paid leaves 2500. The lists and the form below must show this same
  // rest.
  await says('还差2500，仍列为未结')
  await waitUntilClosed()

  // This list has one card for each customer with the sum of his open debts; a click on it leads
  // to the single deliveries.
  await open(`${GROUP}/finance/inMoney/ListNoEnd?NoEndId=${gid}&back=1`)
  await expect.poll(() => card(supplier).first().textContent()).toContain('未结总额:2500')
  await card(supplier).first().click()
  await expect.poll(() => card('开学一批').first().textContent()).toContain('未结额:2500（共5500）')
  await open(`${GROUP}/production/outProduct/List?id=${gid}&back=1`)
  await expect.poll(() => card('开学一批').first().textContent()).toContain('5500（未结2500）')
  await card('开学一批').first().click()
  await expect.poll(() => field('dueAmount').textContent()).toContain('未结2500')

  await open(`${GROUP}/finance/inMoney/List?id=${gid}&back=1`)
  await tap('去添加')
  await field('supplier').click()
  await card(supplier).first().click()
  await tap('增加明细')
  await card('开学一批').first().click()
  // The second receipt must offer the rest of 2500 and not the full 5500, or the customer would be
  // charged twice for the first 3000.
  await expect.poll(() => input('unitPrice').inputValue()).toBe('2500')
  await mine.command('确定')
  await fillIn('names', '尾款')
  await tap('保存')
  // Asks the server itself, and repeatedly, since saving may still be under way: 5500 - 3000 -
  // 2500 leaves a `rest` of 0, and the delivery is marked as used.
  await expect.poll(() => boss.first('T_outProduct', { names: '开学一批' })).toMatchObject({ used: 1, rest: 0 })
  expect(mine.errors).toEqual([])
})

test('after a part of the pieces is booked to a worker, the next booking begins with the rest', async () => {
  const { boss, mine } = office
  const { open, shown, field, tap, says, card, command, input } = mine
  const fillIn = (id: string, text: string) => input(id).fill(text)
  await boss.store('T_staff', { name: '沈秋分', state: '1' })
  const bag = await boss.store('T_Product', { name: '提袋', unit: '只', unitPrice: 2, existCount: 5000 })
  const line = { productId: { _id: bag }, name: '提袋', quantity: 1500, unit: '只', unitPrice: 2, amount: 3000 }
  await boss.save('T_outProduct', { supplier: '云朵烘焙', supplier_fid: 'partner', names: '提袋', detail: [line] })
  // Begins on the waiting list and stops with the line open and nothing saved, so the caller
  // decides what follows. `left` is the quantity that the form must offer by itself.
  const beginWork = async (left: string) => {
    await card('提袋').first().tap()
    await command('确定')
    await field('supplier').click()
    await card('沈秋分').first().click()
    await fillIn('names', '做提袋')
    await shown().locator('.field-line').first().click()
    await expect.poll(() => field('quantity').locator('input').inputValue()).toBe(left)
  }
  await open(`${GROUP}/production/work/ListWait?waitId=${gid}&back=1`)
  await beginWork('1500')
  await fillIn('quantity', '600')
  await command('确定')
  await tap('保存')
  await says('还差900，仍列为未结')
  // The form must have closed first, since the next lines and the second `beginWork` need the
  // waiting list in front of them.
  await waitUntilClosed()
  await expect.poll(() => card('提袋').first().textContent()).toContain('1500（未结900）')
  // 1500 pieces less the 600 booked leave 900. This booking is not saved: only its starting
  // quantity matters.
  await beginWork('900')
  expect(mine.errors).toEqual([])
})

test('a debt changes while the user enters a receipt: he is told when he saves, corrects the line, and saves again', async () => {
  const { boss, clerk, mine } = office
  const { open, field, tap, says, card, input } = mine
  const supplier = '枫叶印社'
  const supplier_fid = await boss.store('T_groupBook', { nickname: supplier })
  const delivery = { supplier, supplier_fid, names: '名片', detail: [] }
  const { id, record } = await clerk.save('T_outProduct', { ...delivery, dueAmount: 100 })
  await open(`${GROUP}/finance/inMoney/Edit?id=${gid}&back=1`)
  await field('supplier').click()
  await card(supplier).first().click()
  await tap('增加明细')
  await card('名片').first().click()
  await expect.poll(() => input('unitPrice').inputValue()).toBe('100')
  await mine.command('确定')
  await input('names').fill('名片款')
  // The clerk raises the debt from 100 to 130 after the receipt has taken over the 100, but before
  // it is saved. The `_id` makes this a change to the same delivery and not a new one.
  await clerk.save('T_outProduct', { ...delivery, ...record, _id: id, dueAmount: 130 })
  await tap('保存')
  // This first attempt stores no receipt for the old amount: the form stays open, and the user can
  // go back into the line.
  await says('第1项的金额已改为130')
  await card('名片').first().click()
  await says('所选记录的金额有变动，请核对')
  // The user enters the new amount himself, and 130 then settles the debt in full.
  await input('unitPrice').fill('130')
  await mine.command('确定')
  await tap('保存')
  await waitUntilClosed()
  expect(await boss.first('T_outProduct', { _id: id })).toMatchObject({ used: 1, rest: 0 })
})
