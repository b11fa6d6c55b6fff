import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, inject, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { front, phone } from './browser.ts'
import type { Phone } from './browser.ts'
import { post, signIn } from './server.ts'

const { administrator, demoGroupId: gid } = readSettings()
let mine: Phone
let token = ''

const ask = async (tbname: string, M_action: string, more: object) =>
  (await post(inject('address'), 'ZSGC', { tbname, M_action, ...more }, token)).data

const holdings = async () =>
  (await ask('T_stock', 'ChaXun', { matchObj: { gid }, projectObj: { f_ids: 0 }, page: 1, pageSize: 10 })).data

const cell = (page: Page, row: number, field: number) =>
  front(page).locator(`.tabulator-row:nth-child(${row + 1}) [tabulator-field="${field}"]`)

/** The first tap selects, the second one opens the keyboard. */
async function type(page: Page, row: number, field: number, text: string) {
  await cell(page, row, field).tap()
  await cell(page, row, field).tap()
  await front(page).locator('.sheet-bar textarea, .sheet-bar input').fill(text)
}

const save = (page: Page) => front(page).getByRole('button', { name: '保存', exact: true }).tap()

beforeEach(async () => {
  token = await signIn(inject('address'), administrator)
  mine = await phone()
  await mine.page.addInitScript((stored) => localStorage.setItem('app:uni_id_token', stored), JSON.stringify(token))
})
afterEach(() => mine.close())

test('a holder is chosen and saved twice, and is one record that colleagues can change too', async () => {
  const { page, errors } = mine
  const { id: partner } = await ask('T_groupBook', 'TianJia', { contentObj: { gid, nickname: '松针纸业' } })
  await page.goto(`/#/pages/tabbar/tabbar-5/group/stock/Table?id=${gid}&back=1`)

  await type(page, 0, 0, '松')
  await front(page).getByRole('button', { name: '松针纸业' }).click()
  await expect.poll(() => cell(page, 0, 0).textContent()).toBe('松针纸业')
  await type(page, 0, 5, '300')
  await save(page)
  await expect.poll(holdings).toMatchObject([{ supplier: '松针纸业', supplier_fid: partner, fund_number: '300' }])
  await expect.poll(() => cell(page, 0, 7).textContent()).toBe('1.0000')
  await save(page)

  // what a colleague has entered meanwhile is not written over
  const [{ _id }] = await holdings()
  await ask('T_stock', 'XiuGai', { matchObj: { _id, gid }, contentObj: { names: '原始股' } })
  await type(page, 0, 6, '20')
  await save(page)
  await expect.poll(holdings).toMatchObject([{ _id, names: '原始股', dividend_number: '20' }])

  // a refused row says why, and keeps what was typed
  await type(page, 1, 1, '投资')
  await save(page)
  await page.getByText('第2行:股东姓名不能为空').waitFor()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  expect(await cell(page, 1, 1).textContent()).toBe('投资')

  await front(page).locator('.tabulator-row').first().locator('.tabulator-frozen').dblclick()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await expect.poll(holdings).toEqual([])
  await expect.poll(() => cell(page, 0, 0).textContent()).toBe('')
  expect(errors).toEqual([])
})
