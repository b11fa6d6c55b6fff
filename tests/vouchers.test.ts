/** Goods come in and go out: what the user enters, and what is in stock after each step. */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import type { Doc } from '#model/request.ts'
import { signIn } from '../scripts/demo/session.ts'
import type { Session } from '../scripts/demo/session.ts'
import { startTerminal } from '../scripts/terminal/index.ts'
import { drag, front, phone } from './browser.ts'
import type { Phone } from './browser.ts'
import { dataFolder, startServer } from './server.ts'
import type { Server } from './server.ts'

const PRODUCTION = '/pages/tabbar/tabbar-5/group/production'
const { administrator, demoGroupId: gid } = readSettings()

let server: Server
let boss: Session
let mine: Phone

// a company with printers and goods that no other test sees
const data = dataFolder()
beforeAll(async () => void (server = await startServer(data.folder)))
afterAll(async () => {
  await server.stop()
  data.remove()
})

beforeEach(async () => {
  boss = await signIn(server.address, administrator.username, administrator.password)
  const { token } = await boss.call<Doc>('user-center', { action: 'login', params: administrator })
  mine = await phone(server.address)
  await mine.page.addInitScript((stored) => localStorage.setItem('app:uni_id_token', stored), JSON.stringify(token))
})
afterEach(() => mine.close())

const store = async (tbname: string, contentObj: Doc) =>
  (await boss.ask({ tbname, M_action: 'TianJia', contentObj: { gid, ...contentObj } })).id!

test.each([
  ['outProduct', '客户', [7, 5, 10]],
  ['inProduct', '供应商', [13, 15, 10]],
])('%s: entered, printed, changed and deleted', async (directory, partner, [entered, changed, deleted]) => {
  const { page, errors } = mine
  const name = `纸板 ${directory}`
  const contact = `松针纸业 ${directory}`
  await store('T_groupBook', { nickname: contact, groupCode: 'SZZY0' })
  const goods = await store('T_Product', { name, unit: '张', unitPrice: 2.5, isStatistics: '1', existCount: 10 })
  const stock = async () =>
    (await boss.ask({ tbname: 'T_Product', M_action: 'ChaXun', matchObj: { _id: goods } })).data![0]!.existCount
  const printed: string[] = []
  const { username, password } = administrator
  const settings = {
    address: server.address,
    username,
    password,
    name: '仓库',
    print: (paper: string) => void printed.push(paper),
  }
  const switchOff = await startTerminal(settings)

  const tap = (label: string) => front(page).getByRole('button', { name: label, exact: true }).tap()
  const command = async (label: string) => {
    await front(page).locator('.navbar-capsule button').nth(2).tap()
    await page.locator('.tool-drawer').getByText(label, { exact: true }).tap()
  }

  await page.goto(`/#${PRODUCTION}/${directory}/List?id=${gid}&back=1`)
  await tap('去添加')
  await tap(`选择${partner}`)
  await front(page).locator('.record-card', { hasText: contact }).tap()
  await tap('增加明细')
  for (const _ of [1, 2, 3])
    await front(page).locator('.record-card', { hasText: name }).locator('.van-stepper__plus').tap()
  await tap('确定')
  await front(page).locator('.field-line', { hasText: name }).waitFor()
  await command('保存')
  await page.getByRole('button', { name: '小票打印机' }).tap()
  await expect.poll(() => printed.length).toBe(1)
  expect(printed[0]).toContain('松针纸业')
  expect(await stock()).toBe(entered)

  const card = front(page).locator('.record-row', { hasText: contact })
  await card.locator('h2').tap()
  await front(page).locator('.field-line', { hasText: name }).tap()
  await front(page).locator('[data-field=quantity] input').fill('5')
  await command('确定')
  await expect.poll(() => front(page).locator('[data-field=amount] input').inputValue()).toBe('12.5')
  await command('保存')
  await page.getByRole('button', { name: '不打印' }).tap()
  await expect.poll(stock).toBe(changed)

  const { x, y, width } = (await card.boundingBox())!
  await drag(page, [x + width - 20, y + 30], [x + 40, y + 30])
  await card.getByText('删除').tap()
  await page.getByRole('button', { name: '确定' }).tap()
  await page.getByText('项删除成功!').waitFor()
  expect(await stock()).toBe(deleted)
  switchOff()
  expect(errors).toEqual([])
})
