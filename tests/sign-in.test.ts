import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { front, phone } from './browser.ts'
import type { Phone } from './browser.ts'
import { dataFolder, post, signIn, startServer } from './server.ts'
import type { Server } from './server.ts'

const DEPARTMENTS = '/#/pages/tabbar/tabbar-5/group/structure'
const { administrator: founder, demo: colleague } = readSettings()
const data = dataFolder()
let server: Server
let mine: Phone

beforeAll(async () => {
  server = await startServer(data.folder)
  const token = await signIn(server.address, founder)
  const company = { tbname: 'T_group', M_action: 'TianJia', contentObj: { groupname: '青木工坊', main_bit: '1' } }
  await post(server.address, 'ZSGC', company, token)
})
beforeEach(async () => {
  mine = await phone(server.address)
})
afterEach(() => mine.close())
afterAll(async () => {
  await server.stop()
  data.remove()
})

const name = (page: Page) => front(page).locator('.field', { hasText: '部组名称' }).getByRole('textbox')

async function enter(page: Page, { username, password }: typeof founder) {
  await page.getByPlaceholder('请输入手机').fill(username)
  await page.getByPlaceholder('请输入密码').fill(password)
  await front(page).getByRole('button', { name: '登录', exact: true }).click()
}

/** As if it had happened in another window. */
async function endSignIn(page: Page) {
  const other = await page.context().newPage()
  await other.goto('/logo.png')
  await other.evaluate(() => localStorage.setItem('app:uni_id_token', '"ended"'))
  await other.close()
}

async function save(page: Page) {
  await front(page).getByRole('button', { name: '操作', exact: true }).click()
  await page.getByText('保存', { exact: true }).last().click()
}

test('who signs in again goes on where he was; anybody else finds nothing of what was there', async () => {
  const { page } = mine
  const asked = page.getByText('请先登陆!!!')
  await page.goto('/#/pages/tabbar/tabbar-5/login/login')
  await front(page).getByRole('button', { name: '登录', exact: true }).waitFor()
  expect(await asked.count()).toBe(0)
  await page.goto('/#/pages/tabbar/tabbar-3/tabbar-3')
  await asked.waitFor()
  await enter(page, founder)
  await front(page).getByRole('heading', { name: '青木工坊', level: 1 }).waitFor()
  await page.goto(`${DEPARTMENTS}/Edit?id=x&back=1`)
  await name(page).fill('细木组')

  await endSignIn(page)
  await save(page)
  await enter(page, founder)
  await expect.poll(() => name(page).inputValue()).toBe('细木组')

  await endSignIn(page)
  await save(page)
  await enter(page, colleague)
  await expect.poll(() => name(page).inputValue()).toBe('')
  await page.goBack()
  await front(page).getByRole('heading', { name: '体验集团', level: 1 }).waitFor()
  expect(await page.content()).not.toContain('青木工坊')
})

test('the start goes on by itself as soon as the back end can be reached', async () => {
  const { page } = mine
  const token = await signIn(server.address, founder)
  await page.addInitScript((stored) => localStorage.setItem('app:uni_id_token', stored), JSON.stringify(token))
  await page.goto('/logo.png')
  await page.route('**/fn/**', (route) => route.abort())
  await page.goto(`${DEPARTMENTS}/List?id=x&back=1`)
  await page.getByText('连接失败，请检查网络！').waitFor()
  await page.unroute('**/fn/**')
  await expect.poll(() => front(page).locator('.record-card').count()).toBe(5)
})
