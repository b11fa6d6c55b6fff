/*
 * Checks what a worker whose position grants only leave requests can read about staff and piece
 * work. The setup narrows the clerk's position, puts the same confidential papers into his own
 * staff record and into that of a colleague, and stores one piece of work for each of them. Both
 * tests then open the app as the clerk and compare what it shows of the two people. They only
 * read, and they rely on the ids and records that the setup left.
 */
import { beforeAll, expect, test } from 'vitest'
import { rights } from '../scripts/demo/rights.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()
/**
 * Both staff records get these same values, so a difference on the page comes from the rights of
 * the reader and not from the data.
 */
const papers = { selfCertify: [{ name: '身份证', certifyNmu: '440300' }], payAccount: [{ account: '6200' }] }
let ownId: string, colleagueId: string

beforeAll(async () => {
  const { change, first, store } = office.boss
  const { _id, position_fid } = (await first('T_staff', { name_fid: office.clerk.user._id }))!
  ownId = _id
  // The clerk's position now names only leave requests. Most lists open even for a worker whose position does not name
  // them, but without their confidential fields.
  await change('T_position', position_fid, { permission: rights({ 'look add': '请假' }) })
  await change('T_staff', ownId, papers)
  const person = {
    name: '韩梅',
    jobNum: '2001',
    telphone: '13000000002',
    position: '会计',
    address: '一街',
    state: '1',
  }
  colleagueId = await store('T_staff', { ...person, ...papers, files: [{ name: '身份证.jpg', path: '/empty-tx.png' }] })
  for (const [supplier, supplier_fid] of Object.entries({ 体验用户: ownId, 韩梅: colleagueId })) {
    const work = { supplier, type: '自定义', names: '糊盒', supplier_fid, amount: 30, discount: 0, dueAmount: 30 }
    const sid = await store('T_work', work)
    await store('T_workDetail', { sid, name: '盒', quantity: 6, unitPrice: 5, amount: 30 })
  }
})

test('a worker who may only ask for leave sees the contact data of a colleague, and all data of his own', async () => {
  const { page, open, shown, field, card } = await office.clerk.phone()
  const titles = async () => (await shown().locator('.field-title').allTextContents()).join()
  const typed = (id: string) =>
    field(id)
      .locator('input, textarea')
      .evaluateAll((fields) => fields.map((one) => (one as HTMLInputElement).value))
  const closedFields = ['现在地址', '身份证明', '学历技能', '工作简历', '结算账号', '备注']
  await page.goto('/')
  await open(`${GROUP}/personnel/staff/List?id=${gid}&back=1`)
  await card('韩梅').tap()
  // The phone number also proves that the record has loaded. Without this wait the checks for
  // absent titles would pass on a form that is still empty.
  await expect.poll(() => typed('telphone')).toEqual(['13000000002'])
  for (const title of closedFields) expect(await titles()).not.toContain(title)
  expect(await shown().getByText('上传证件照片').count()).toBe(0)

  await open(`${GROUP}/personnel/staff/Edit?_id=${ownId}&back=1`)
  await expect.poll(() => typed('selfCertify')).toContain('440300')
  expect(await typed('payAccount')).toContain('6200')
})

test('a worker who may only ask for leave sees the pay for his own piece work, and no wages of others', async () => {
  const { page, open, shown, field, card } = await office.clerk.phone()
  await page.goto('/')
  await open(`${GROUP}/production/work/List?id=${gid}&back=1`)
  await card('韩梅').getByText('糊盒').waitFor()
  expect(await card('体验用户').textContent()).toContain('实额:30')
  expect(await card('韩梅').textContent()).not.toContain('实额')
  // the plus says that the list holds amounts that the worker may not see
  await shown().getByText('总额:30元+').waitFor()
  await card('韩梅').tap()
  // Counting does not wait for anything, so the quantity line must be there before a count of 0
  // for the amount means that it is withheld.
  await shown().locator('.field-line', { hasText: '数量' }).waitFor()
  expect(await field('dueAmount').count()).toBe(0)
  expect(await shown().locator('.field-line').textContent()).not.toMatch(/工价|金额/)

  await open(`${GROUP}/personnel/menu?id=${gid}`)
  await shown().getByText('员工').first().waitFor()
  expect(await shown().getByText('待遇').count()).toBe(0)
})
