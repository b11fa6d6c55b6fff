import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Route } from 'playwright-core'
import { front, phone } from './browser.ts'
import type { Phone } from './browser.ts'
import { dataFolder, startServer } from './server.ts'
import type { Server } from './server.ts'

const GROUP = '/pages/tabbar/tabbar-5/group'
const boss = { username: '13000000001', password: 'vesko-admin' }
let server: Server
let mine: Phone
let token = ''
let gid = ''

// what is stored here is in no other test's lists
const data = dataFolder()
beforeAll(async () => void (server = await startServer(data.folder)))
afterAll(async () => {
  await server.stop()
  data.remove()
})

async function post(name: string, payload: object) {
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
  const body = JSON.stringify(payload)
  return (await fetch(`${server.address}/fn/${name}`, { method: 'POST', headers, body })).json()
}

const store = (tbname: string, contentObj: object) =>
  post('ZSGC', { tbname, M_action: 'TianJia', contentObj: { gid, ...contentObj } })
const rows = async (tbname: string, matchObj: object) =>
  (await post('ZSGC', { tbname, M_action: 'ChaXun', matchObj: { gid, ...matchObj }, projectObj: { f_ids: 0 } })).data
    .data

const open = (address: string) => mine.page.goto(`/#${GROUP}${address}`)
const shown = () => front(mine.page)
const field = (id: string) => shown().locator(`[data-field=${id}]`)
const type = (id: string, text: string) => field(id).locator('input, textarea').first().fill(text)
const says = (text: string) => expect.poll(() => mine.page.locator('.van-toast').textContent()).toContain(text)
const tap = (name: string) => shown().getByRole('button', { name, exact: true }).click()

/** The button at the foot of the form: "保存", or "确定" where something is handed back. */
const finish = () => shown().locator('.form-foot button').click()

/** With a wet finger: the second tap comes when the first has closed the page already. */
async function doubleTap(name: string) {
  const button = shown().getByRole('button', { name, exact: true })
  await button.tap({ trial: true })
  const { x, y, width, height } = (await button.boundingBox())!
  for (const _ of [1, 2]) await mine.page.touchscreen.tap(x + width / 2, y + height / 2)
}

async function command(name: string) {
  await shown().locator('.navbar-capsule button').nth(2).click()
  await mine.page.getByText(name, { exact: true }).last().click()
}

beforeEach(async () => {
  token = (await post('user-center', { action: 'login', params: boss })).token
  const companies = { tbname: 'T_group', M_action: 'ChaXun', matchObj: {}, projectObj: { groupname: 1 } }
  gid = (await post('ZSGC', companies)).data.data[0]._id
  mine = await phone(server.address)
  await mine.page.addInitScript((stored) => localStorage.setItem('app:uni_id_token', stored), JSON.stringify(token))
})
afterEach(() => mine.close())

test('a delivery: partner and goods are picked, a line is changed, another removed', async () => {
  await store('T_groupBook', { nickname: '白鹭茶行', groupCode: 'BLCH0' })
  for (const name of ['礼盒甲', '礼盒乙', '礼盒丙'])
    await store('T_Product', { name, unit: '个', unitPrice: 2.5, isStatistics: '0' })

  await open(`/production/outProduct/Edit?id=${gid}&back=1`)
  await tap('增加明细')
  await says('没有选择客户')
  await field('supplier').click()
  await shown().getByText('白鹭茶行').first().click()
  // numbers are made when the user has gone on
  await expect.poll(() => field('orderNums').locator('textarea').inputValue(), { timeout: 5000 }).toBe('BLCH0-1001')

  await tap('增加明细')
  for (const name of ['礼盒甲', '礼盒乙', '礼盒丙'])
    await shown().locator('.record-card', { hasText: name }).locator('.van-stepper__plus').click()
  await shown().locator('.navbar-capsule button').nth(2).click()
  await expect.poll(() => field('amount').locator('input').inputValue()).toBe('7.5')

  await shown().locator('.field-line', { hasText: '礼盒乙' }).click()
  await type('unitPrice', '0')
  await command('确定')
  await says('数值有误')
  await type('unitPrice', '3.25')
  await type('quantity', '3')
  await doubleTap('确定')
  await expect.poll(() => field('amount').locator('input').inputValue()).toBe('14.8')

  await tap('减少明细')
  await mine.page.getByRole('button', { name: '是' }).click()
  await expect.poll(() => shown().locator('.field-line').count()).toBe(2)
  await type('discount', '0.3')
  await type('names', '中秋礼盒')
  await command('保存')
  await expect.poll(() => rows('T_outProduct', { names: '中秋礼盒' })).toMatchObject([{ amount: 12.3, dueAmount: 12 }])
  const [{ _id: sid }] = await rows('T_outProduct', { names: '中秋礼盒' })
  expect((await rows('T_outDetail', { sid })).map(({ quantity }: any) => Number(quantity)).sort()).toEqual([1, 3])
})

test('a customer and goods that nobody has entered yet are added on the way', async () => {
  await open(`/production/outProduct/Edit?id=${gid}&back=1`)
  await field('supplier').click()
  await tap('去添加')
  await finish()
  await says('名称不能为空')
  await type('nickname', '新桥书局')
  await finish()
  await expect.poll(() => field('supplier').locator('textarea').inputValue()).toBe('新桥书局')
  await tap('增加明细')
  await tap('去添加')
  await type('name', '书签')
  await finish()
  await type('quantity', '20')
  await finish()
  await type('names', '开学季')
  await finish()
  await expect.poll(() => rows('T_outProduct', { names: '开学季' })).toHaveLength(1)
  const [{ _id: sid, supplier_fid }] = await rows('T_outProduct', { names: '开学季' })
  const [{ _id: productId }] = await rows('T_Product', { name: '书签' })
  expect(await rows('T_groupBook', { _id: supplier_fid })).toMatchObject([{ nickname: '新桥书局' }])
  expect(await rows('T_outDetail', { sid })).toMatchObject([{ productId, quantity: '20' }])
})

test('an emptied field stays empty until the user has gone on', async () => {
  await open(`/production/outProduct/Edit?id=${gid}&back=1`)
  await expect.poll(() => field('type').locator('input').inputValue()).toBe('商品')
  await type('type', '')
  await tap('增加明细')
  await says('请选择类型')
  await type('names', '样品')
  await field('remark').click()
  await expect.poll(() => field('type').locator('input').inputValue()).toBe('商品')
})

test('a save whose answer is lost leaves the form; saving again stores it once, with what was corrected', async () => {
  await open(`/structure/Edit?id=${gid}&back=1`)
  await type('structureName', '设计部')
  const loseAnswer = async (route: Route) => {
    if (!route.request().postData()?.includes('TianJia')) return route.fallback()
    await route.fetch()
    await route.abort()
  }
  await mine.page.route('**/fn/ZSGC', loseAnswer)
  await command('保存')
  await says('加载失败')
  expect(await field('structureName').locator('textarea').inputValue()).toBe('设计部')
  expect(await field('structureNumber').locator('textarea').inputValue()).toBe('SJB0')

  await mine.page.unroute('**/fn/ZSGC', loseAnswer)
  await type('structureName', '设计二部')
  await tap('保存')
  await says('操作已完成')
  const stored = await rows('T_structure', { structureNumber: 'SJB0' })
  expect(stored.map((one: any) => one.structureName)).toEqual(['设计二部'])
})
