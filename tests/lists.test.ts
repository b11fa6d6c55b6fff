import { afterEach, beforeEach, expect, inject, test } from 'vitest'
import type { Page } from 'playwright-core'
import { readSettings } from '#cloud/settings.ts'
import { drag, front, phone } from './browser.ts'
import type { Phone } from './browser.ts'

const GROUP = '/pages/tabbar/tabbar-5/group'
const { administrator, demoGroupId: gid } = readSettings()
let mine: Phone
let token = ''

async function post(name: string, payload: object) {
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
  const body = JSON.stringify(payload)
  return (await fetch(`${inject('address')}/fn/${name}`, { method: 'POST', headers, body })).json()
}

const store = (tbname: string, contentObj: object) => post('ZSGC', { tbname, M_action: 'TianJia', contentObj })

const open = (page: Page, address: string) => page.goto(`/#${address}`)
const titles = (page: Page) => front(page).locator('.record-card-title h2').allTextContents()
const tap = (page: Page, name: string) => front(page).getByRole('button', { name, exact: true }).click()

const soon = <T>(read: () => T) => expect.poll(read, { timeout: 10_000 })

beforeEach(async () => {
  token = (await post('user-center', { action: 'login', params: administrator })).token
  mine = await phone()
  await mine.page.addInitScript((stored) => localStorage.setItem('app:uni_id_token', stored), JSON.stringify(token))
})
afterEach(() => mine.close())

test('departments are searched for, filtered, opened, and deleted by a swipe', async () => {
  const { page, errors } = mine
  await open(page, `${GROUP}/structure/List?id=x&back=1`)
  await soon(() => titles(page)).toEqual(['董事会', '总经办', '业务部', '财务部', '人事部'])

  await tap(page, '搜索')
  await front(page).getByRole('searchbox').fill('务')
  await soon(() => titles(page)).toEqual(['业务部', '财务部'])
  await tap(page, '高级搜索')
  const form = page.locator('.advanced-search')
  await form.locator('.type-search-row', { hasText: '部组名称' }).getByRole('textbox').fill('财')
  await soon(() => titles(page)).toEqual(['财务部'])
  await form.getByRole('button', { name: '确定' }).click()
  await front(page).getByText('财务部').click()
  await soon(() => front(page).getByRole('heading', { level: 1 }).textContent()).toBe('部组详情')
  await page.goBack()
  await soon(() => titles(page)).toEqual(['财务部'])
  await tap(page, '取消')
  await soon(() => titles(page)).toHaveLength(5)

  const card = (await front(page).locator('.record-card', { hasText: '财务部' }).boundingBox())!
  await drag(page, [card.x + 300, card.y + 40], [card.x + 100, card.y + 40])
  await front(page).locator('.record-row', { hasText: '财务部' }).getByText('删除').click()
  await page.getByRole('button', { name: '确定' }).click()
  await soon(() => titles(page)).toEqual(['董事会', '总经办', '业务部', '人事部'])
  await page.reload()
  await soon(() => titles(page)).toEqual(['董事会', '总经办', '业务部', '人事部'])
  expect(errors).toEqual([])
})

test('a long list loads as it is scrolled, and anew when it is pulled down', async () => {
  const { page } = mine
  const names = Array.from({ length: 23 }, (_, n) => `收件人${n + 1}`)
  for (const [n, recipient] of names.entries()) await store('T_address', { recipient, register_date: 1e12 - n })
  await open(page, '/pages/tabbar/tabbar-5/address/List?id=x&back=1')
  await soon(() => titles(page)).toEqual(names.slice(0, 10))
  for (const shown of [20, 23]) {
    await front(page).locator('.record-more').scrollIntoViewIfNeeded()
    await soon(() => titles(page)).toEqual(names.slice(0, shown))
  }
  await soon(() => front(page).getByText('没有更多数据了').count()).toBe(1)

  await store('T_address', { recipient: '新来的', register_date: 2e12 })
  await front(page).locator('.record-card').first().scrollIntoViewIfNeeded()
  await front(page)
    .locator('.page-scroll')
    .evaluate((scroll) => scroll.scrollTo(0, 0))
  await drag(page, [200, 200], [200, 500])
  await soon(() => titles(page)).toEqual(['新来的', ...names.slice(0, 22)])
})

test('goods are picked with their quantities, no more than there are', async () => {
  const { page } = mine
  const goods = { gid, unit: '个', unitPrice: 2, isStatistics: '1' }
  await store('T_groupBook', { gid, nickname: '小山茶铺' })
  await store('T_Product', { ...goods, name: '纸盒', existCount: 3 })
  await store('T_Product', { ...goods, name: '卖完的', existCount: 0 })
  await open(page, `${GROUP}/production/outProduct/Edit?id=x&back=1`)
  await front(page).getByRole('button', { name: '选择客户' }).click()
  await front(page).locator('.record-card', { hasText: '小山茶铺' }).click()
  await front(page).getByRole('button', { name: '增加明细' }).click()
  const row = (name: string) => front(page).locator('.record-card', { hasText: name })
  for (const force of [false, true, true, true]) await row('纸盒').locator('.van-stepper__plus').click({ force })
  await soon(() => page.getByText('存量不足,存量： 3个').count()).toBe(1)
  expect(await row('卖完的').locator('.van-stepper__plus').getAttribute('class')).toContain('disabled')
  await tap(page, '确定')
  await soon(() => front(page).locator('.record-card.is-text').textContent()).toContain('数量：3')
})
