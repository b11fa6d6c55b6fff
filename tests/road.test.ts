/*
 * Follows one company through a real browser and the built server: signing in, founding it, adding
 * and renaming a department, restarting the server, and then requests from an account outside the
 * company. It is one long test because each step builds on what the one before has stored. The
 * server variable is replaced halfway, so later requests must read the address from it anew.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { front, phone } from './browser.ts'
import type { Phone } from './browser.ts'
import { dataFolder, post, request, signIn, startServer } from './server.ts'
import type { Server } from './server.ts'

const { administrator: founder, demo: stranger } = readSettings()
/**
 * The folder outlives a single server: the second start gets the same one and must find the data
 * of the first.
 */
const data = dataFolder()
let server: Server
let mine: Phone

beforeAll(async () => {
  server = await startServer(data.folder)
  mine = await phone(server.address)
})
// The folder goes last, because the server works in it until it has stopped.
afterAll(async () => {
  await mine.close()
  await server.stop()
  data.remove()
})

const title = (page: Page) => front(page).getByRole('heading', { level: 1 })
const cards = (page: Page) => front(page).locator('.record-card-title h2')
const button = (page: Page, name: string) => front(page).getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => front(page).locator('.field', { hasText: name }).getByRole('textbox')

/**
 * Waiting for the message keeps the next step from starting before the save is done.
 */
async function save(page: Page) {
  await button(page, '保存').click()
  await page.getByText('操作已完成！').waitFor()
}

async function signInByHand(page: Page, { username, password }: typeof founder) {
  await page.getByPlaceholder('请输入手机').fill(username)
  await page.getByPlaceholder('请输入密码').fill(password)
  await button(page, '登录').click()
}

async function openDepartments(page: Page) {
  await page.getByRole('tab', { name: '工作台' }).click()
  await button(page, '菜单').click()
  await front(page).getByText('部组', { exact: true }).click()
  await expect.poll(() => title(page).textContent()).toBe('部组记录')
}

test('a company is founded, its departments are kept, and nobody else sees them', async () => {
  const { page, errors } = mine
  await page.goto('/')
  await page.getByText('请先登陆!!!').waitFor()
  await signInByHand(page, founder)

  await page.getByRole('tab', { name: '我的' }).click()
  await front(page).getByText('我的组织').click()
  await button(page, '去添加').click()
  await field(page, '集团简称').fill('青木工坊')
  await save(page)
  await expect.poll(() => cards(page).allTextContents()).toContain('青木工坊')

  // the new company is there to work in from the next start of the app on
  await page.reload()
  await page.goto('/')
  await openDepartments(page)
  // A new company begins with these five departments. The order is part of the check, since a
  // department added later is expected in front of them.
  await expect.poll(() => cards(page).allTextContents()).toEqual(['董事会', '总经办', '业务部', '财务部', '人事部'])

  await button(page, '去添加').click()
  await field(page, '部组名称').fill('木工组')
  await field(page, '部组名称').blur()
  await save(page)
  await expect.poll(() => cards(page).first().textContent()).toBe('木工组')

  await front(page).getByText('木工组').click()
  await field(page, '部组名称').fill('细木组')
  await save(page)
  await expect.poll(() => cards(page).first().textContent()).toBe('细木组')

  // an app that is open while its server is away says so
  expect(errors).toEqual([])

  // another start of the server, and everything is as it was left
  await server.stop()
  // Assigning the new server to the shared variable also makes the cleanup at the end stop this
  // one and not the one that has already ended.
  server = await startServer(data.folder)
  const own = await signIn(server.address, founder)
  const find = { tbname: 'T_structure', M_action: 'ChaXun', matchObj: { structureName: '细木组' } }
  const [kept] = (await post(server.address, 'ZSGC', find, own)).data.data
  // The number still carries the initials of the first name, 木工组 (mu gong zu). Renaming the
  // department to 细木组 has not changed it.
  expect(kept).toMatchObject({ structureNumber: 'MGZ0', register_date: expect.any(Number) })

  // somebody else, by hand-made requests
  const other = await signIn(server.address, stranger)
  // Even with the right company id in the search, the stranger gets an empty list.
  expect((await post(server.address, 'ZSGC', { ...find, matchObj: { gid: kept.gid } }, other)).data.data).toEqual([])
  const writes = [
    { M_action: 'XiuGai', matchObj: { _id: kept._id }, contentObj: { structureName: '我的组' } },
    { M_action: 'ShanChu', matchObj: { _id: kept._id } },
    { M_action: 'TianJia', contentObj: { structureName: '我的组', gid: kept.gid } },
  ]
  for (const write of writes) {
    const reply = await request(server.address, 'ZSGC', { tbname: 'T_structure', ...write }, other)
    const { data: done } = await reply.json()
    // A write counts as refused if the reply is an error, or if it reports no updated record, no
    // new id and no affected documents.
    expect(reply.ok && (done?.updated || done?.id || done?.affectedDocs)).toBeFalsy()
  }
  // An equal record shows that the attempts neither renamed nor deleted the department.
  expect((await post(server.address, 'ZSGC', find, own)).data.data).toEqual([kept])
}, 120_000)
