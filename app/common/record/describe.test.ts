/*
 * Checks the words by which a dialog names records, using the page data of real pages, so a change
 * to their cards can change the expected texts.
 */
import { expect, test } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import { describeRecords } from './describe.ts'
import audit from '#app/pages/tabbar/tabbar-5/group/personnel/audit/data.ts'
import loan from '#app/pages/tabbar/tabbar-5/group/finance/lendMoney/data.ts'
import stock from '#app/pages/tabbar/tabbar-5/group/stock/data.ts'
import resume from '#app/pages/tabbar/tabbar-5/resume/data.ts'

test('the dialog before a deletion names one record as its card does, and counts several', () => {
  // This moment is still 20 May in UTC: the expected text needs the day as it is at +08:00.
  const person = { name: '林小满', sex: '1', birthday: Date.parse('1991-05-21T00:00+08:00') }
  expect(describeRecords([person], pageData(resume))).toBe('林小满 男 1991-05-21')
  expect(describeRecords([person, person], pageData(resume))).toBe('共 2 条')
  expect(describeRecords([{}], pageData(resume))).toBe('共 1 条')
})

test('the dialog names a number with its title', () => {
  // The 0 is expected in the text: a number of zero is not dropped like an empty field.
  const share = { supplier: '许白露', fund_number: 50000, dividend_number: 0 }
  expect(describeRecords([share], pageData(stock))).toBe('许白露 出资额:50000 分红额:0')
})

test('the dialog names an application by the person who has made it, and never by an id', () => {
  const applications = pageData(audit)
  const application = { productId: '01a2', tbname: 'T_lendMoney', audit: '0' }
  expect(describeRecords([application], applications)).toBe('借款 待处理')
  // `referred` maps the id in `productId` to the record and its page. Until it is filled the name
  // is left out.
  applications.referred = { '01a2': { record: { supplier: '沈秋分' }, page: pageData(loan) } }
  expect(describeRecords([application], applications)).toBe('沈秋分 借款 待处理')
})
