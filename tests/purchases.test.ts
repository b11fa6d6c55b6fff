/*
 * Fills in purchases through the pages and compares the outcome with the stored records: which
 * price a new line gets, how a formula recalculates a line, and how the stock moves when a
 * purchase is saved and deleted. The tests share one office, and cards are found by their text. So
 * each test first stores a supplier and goods under names that the others do not use.
 */
import { expect, test } from 'vitest'
import type { Doc } from '#model/request.ts'
import { swipeAndTap } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()

test('a new line of a purchase has the last price paid for the goods, or else a price from their record', async () => {
  const { errors, open, tap, card, field, shown, command } = office.mine
  const { store, first, find } = office.boss
  const supplier = '松针纸业'
  const supplier_fid = await store('T_groupBook', { nickname: supplier, groupCode: 'SZZY0' })
  const goods = { unit: '张', buyPrice: 2, unitPrice: 3 }
  const bought = await store('T_Product', { name: '牛皮纸', ...goods })
  await store('T_Product', { name: '白卡纸', ...goods })
  // The form for goods fills in a purchase price of 1 by itself. For such goods the app takes the selling price.
  await store('T_Product', { name: '旧报纸', unit: '张', buyPrice: 1, unitPrice: 3 })
  // the last purchase was a ton of paper: for single sheets the app takes the last price that was paid for a sheet
  for (const [register_date, unit, unitPrice] of [
    [1, '张', 1.7],
    [2, '张', 1.8],
    [3, '吨', 6000],
  ])
    await store('T_inDetail', { productId: bought, register_date, unit, unitPrice, quantity: 5 })

  await open(`${GROUP}/production/inProduct/Edit?id=${gid}&back=1`)
  await tap('选择供应商')
  await card(supplier).click()
  await tap('增加明细')
  await card('牛皮纸').getByRole('heading').tap()
  // The newest of the three purchases cost 6000 for a 吨 and is passed over. Of the two in 张, the
  // one with the later date cost 1.8.
  await expect.poll(() => field('unitPrice').locator('input').inputValue()).toBe('1.8')
  await field('quantity').locator('input').fill('10')
  await command('确定')
  await tap('增加明细')
  for (const name of ['白卡纸', '旧报纸']) await card(name).getByRole('textbox').fill('10')
  await tap('确定')
  await shown().locator('.field-line', { hasText: '旧报纸' }).waitFor()
  await tap('保存')
  // Ten of each: 10 × 1.8 + 10 × 2 + 10 × 3 = 68. The poll waits until the save has reached the
  // store.
  await expect.poll(() => first('T_inProduct', { supplier_fid })).toMatchObject({ amount: 68 })
  const { _id: sid } = (await first('T_inProduct', { supplier_fid }))!
  const prices = (await find('T_inDetail', { sid })).map(({ unitPrice }: Doc) => Number(unitPrice))
  // Sorting makes the check independent of the order in which the lines are found. The default
  // sort compares numbers as text, which gives the right order for these three.
  expect(prices.sort()).toEqual([1.8, 2, 3])
  expect(errors).toEqual([])
})

test('a formula sets quantity and price anew, also if the user confirms before he leaves its field', async () => {
  const { errors, open, tap, card, input, command } = office.mine
  const { store } = office.boss
  await store('T_groupBook', { nickname: '云母纸行', groupCode: 'YMZH0' })
  await store('T_Product', { name: '铜版纸', unit: '张', buyPrice: 2, unitPrice: 3 })
  await open(`${GROUP}/production/inProduct/Edit?id=${gid}&back=1`)
  await tap('选择供应商')
  await card('云母纸行').click()
  await tap('增加明细')
  await card('铜版纸').getByRole('heading').tap()
  await input('quantity').fill('7')
  await input('conUnit').fill('吨')
  await input('conQuantity').fill('2')
  await input('conUnitPrice').fill('6000')
  await input('formula').fill('入库数量*5000')
  // Moving to another field takes the focus away from the formula, and the new values are expected
  // only after that.
  await input('remark').tap()
  // The formula gives 2 × 5000 = 10000. The total stays 2 × 6000 = 12000, so one 张 costs 12000 /
  // 10000 = 1.2.
  await expect.poll(() => input('quantity').inputValue()).toBe('10000.0000')
  expect(await input('unitPrice').inputValue()).toBe('1.2000')
  await input('formula').fill('入库数量*4000')
  // The focus is still in the formula here, so confirming must itself apply it: 2 × 4000 = 8000.
  await command('确定')
  await card('数量：8000').waitFor()
  expect(errors).toEqual([])
})

test('the app asks before it adds 2吨 to a stock counted in 张, and warns a user who deletes a purchase after a stock count', async () => {
  const { errors, open, tap, card, input, page, command, says, answer, shown } = office.mine
  const { change, store, first } = office.boss
  await store('T_groupBook', { nickname: '远山纸行', groupCode: 'YSZH0' })
  const _id = await store('T_Product', { name: '灰底白板纸', unit: '张', buyPrice: 2, unitPrice: 3, existCount: 50 })
  const stock = async () => (await first('T_Product', { _id }))!.existCount
  await open(`${GROUP}/production/inProduct/List?id=${gid}&back=1`)
  await tap('去添加')
  await tap('选择供应商')
  await card('远山纸行').click()
  await tap('增加明细')
  await card('灰底白板纸').getByRole('heading').tap()
  await input('quantity').fill('2')
  await input('unit').fill('吨')
  await command('确定')
  await tap('保存')
  await says('第1项填了2吨，灰底白板纸却按张计数')
  await answer('取消')
  expect(await stock()).toBe(50)
  await tap('保存')
  await answer('确定')
  // The confirmed 2 is added as it stands, without converting the unit: 50 + 2 = 52.
  await expect.poll(stock).toBe(52)

  // This stands for a stock count made after the purchase. Deleting the purchase then takes its 2
  // off the counted 1, which leaves -1.
  await change('T_Product', _id, { existCount: 1 })
  const row = shown().locator('.record-row', { hasText: '远山纸行' })
  await swipeAndTap(page, row, '删除')
  await answer('确定')
  await says('灰底白板纸由1变为-1。商品在本单之后盘点或改过，请核对')
  expect(await stock()).toBe(-1)
  // the server asked at each of the two saves, which the browser notes as errors
  expect(errors).toEqual([expect.stringContaining('409'), expect.stringContaining('409')])
})
