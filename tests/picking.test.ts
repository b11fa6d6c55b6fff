import { expect, test } from 'vitest'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()

test('a quantity is what was typed, and judged by the stock of now', async () => {
  const { page, errors, open, tap, card, field, shown } = office.mine
  const { ask, store } = office.boss
  await store('T_groupBook', { nickname: '小山茶铺', groupCode: 'XSCP0' })
  const goods = { unit: '个', unitPrice: 2, isStatistics: '1' }
  const soldOut = await store('T_Product', { ...goods, name: '胶带', existCount: 0 })
  const envelopes = await store('T_Product', { ...goods, name: '信封', existCount: 3 })
  const comeIn = (existCount: number, _id = envelopes) =>
    ask({ tbname: 'T_Product', M_action: 'XiuGai', matchObj: { _id, gid }, contentObj: { existCount } })
  await page.clock.install()
  await open(`${GROUP}/production/outProduct/Edit?id=x&back=1`)
  await tap('选择客户')
  await card('小山茶铺').click()
  await tap('增加明细')
  const box = card('信封').getByRole('textbox', { name: '信封 数量' })
  // a thumb sets the cursor before the 0
  await box.tap({ position: { x: 3, y: 12 } })
  await page.keyboard.insertText('２')
  await shown().getByText('1种 共2', { exact: true }).waitFor()
  await comeIn(1, soldOut)
  for (const [step, count] of [
    ['增加', '1'],
    ['减少', '0'],
  ] as const) {
    await card('胶带').getByRole('button', { name: step }).tap({ force: true })
    await expect.poll(() => card('胶带').getByRole('textbox').inputValue()).toBe(count)
  }
  await comeIn(9)
  await box.fill('8')
  await tap('确定')
  await card('数量：8').click()

  await comeIn(100)
  const type = (id: string) => field(id).locator('input, textarea').first()
  await type('quantity').fill('１５')
  await page.clock.runFor(1000)
  await type('remark').tap()
  await page.clock.runFor(4000)
  await page.keyboard.insertText('周五送到')
  await expect.poll(() => shown().textContent()).toContain('存量:100')
  expect([await type('quantity').inputValue(), await type('remark').inputValue()]).toEqual(['15', '周五送到'])
  expect(errors).toEqual([])
})
