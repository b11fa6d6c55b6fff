import { expect, test } from 'vitest'
import { drawn, hold } from './browser.ts'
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
  const answer = await hold(page, '**/fn/ZSGC', /"projectObj":{"existCount":1}/)
  const tape = card('胶带')
  const count = () => tape.getByRole('textbox').inputValue()
  // a thumb that rests there counts, too
  await tape.getByRole('button', { name: '增加' }).click({ force: true, delay: 550 })
  await expect.poll(count).toBe('1')
  // and the next one hits, though the stock comes while it is on its way
  await tape.getByRole('button', { name: '减少' }).hover()
  answer()
  await tape.getByText('存量:1').waitFor()
  await page.mouse.down()
  await page.mouse.up()
  await expect.poll(count).toBe('0')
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

test('what is looked up for a pick comes too late for who has gone on meanwhile, and closes no page of his', async () => {
  const { page, errors, open, tap, card, route } = office.mine
  const { ask, store } = office.boss
  const at = (wanted: string) => expect.poll(route).toContain(wanted)
  await store('T_groupBook', { nickname: '小满茶铺', groupCode: 'XMCP0' })
  const _id = await store('T_Product', { name: '麻绳', unit: '个', unitPrice: 2, isStatistics: '1', existCount: 0 })
  await open(`${GROUP}/production/outProduct/List?id=x&back=1`)
  await at('outProduct/List')
  await open(`${GROUP}/production/outProduct/Edit?id=x&back=1`)
  await tap('选择客户')
  await card('小满茶铺').click()
  const comeIn = (existCount: number) =>
    ask({ tbname: 'T_Product', M_action: 'XiuGai', matchObj: { _id, gid }, contentObj: { existCount } })
  const lookUp = async () => {
    await comeIn(0)
    await tap('增加明细')
    await card('麻绳').waitFor()
    await comeIn(5)
    const answer = await hold(page, '**/fn/ZSGC', /"projectObj":{"existCount":1}/)
    const asked = page.waitForRequest(
      (request) => request.postData()?.includes('"projectObj":{"existCount":1}') ?? false,
    )
    await card('麻绳').getByRole('heading').tap()
    await asked
    return async () => {
      answer()
      await (await (await asked).response())!.finished()
    }
  }

  let answer = await lookUp()
  const come = await hold(page, '**/assets/**')
  await tap('去添加')
  await answer()
  await drawn(page)
  come()
  await at('product/Edit')
  await page.goBack()
  await at('outProduct/Edit')

  answer = await lookUp()
  // a weak phone takes its time to go back
  const goes = new Promise<void>((resolve) => void page.exposeFunction('goes', resolve))
  await page.evaluate(() => {
    const go = history.go.bind(history)
    history.go = (steps) => {
      ;(window as any).goes()
      setTimeout(go, 500, steps)
    }
  })
  await tap('返回')
  await goes
  await answer()
  await at('outProduct/Edit')
  await drawn(page)
  expect(await page.getByRole('dialog', { name: /确定离开吗/ }).count()).toBe(0)
  expect(errors).toEqual([])
})

test('a list to pick from that has to be prepared for long does not open over the page to which its user has gone on', async () => {
  const { page, errors, open, tap, route } = office.mine
  const staff = `${GROUP}/personnel/staff`.slice(1)
  await open(`/${staff}/List?id=${gid}&back=1`)
  await expect.poll(route).toBe(`${staff}/List`)
  await open(`/${staff}/Edit?id=${gid}&back=1`)
  await tap('选择名称')
  await expect.poll(route).not.toContain(staff)
  await page.goBack()
  await expect.poll(route).toBe(`${staff}/Edit`)
  const answer = await hold(page, '**/fn/ZSGC', /"projectObj":{"name_fid":1}/)
  const asked = page.waitForRequest((request) => request.postData()?.includes('"projectObj":{"name_fid":1}') ?? false)
  await tap('选择名称')
  await asked
  await tap('返回')
  await expect.poll(route).toBe(`${staff}/List`)
  answer()
  await (await (await asked).response())!.finished()
  await drawn(page)
  expect(await route()).toBe(`${staff}/List`)
  expect(errors).toEqual([])
})
