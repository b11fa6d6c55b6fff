/*
 * Checks the samples and the account data that person.calc.ts puts into a record. The record is
 * changed in place, so each expectation looks at the same object that was passed in.
 */
import { expect, test, vi } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import contacts from './group/groupBook/data.ts'
import { sampleFields } from './group/groupBook/samples.calc.ts'
import { bindAccount, fillSamples } from './person.calc.ts'

const typing = (record: object, column = 0): [number, string, any] => [column, 'calculate', record]

test('samples follow the name and leave what was entered', () => {
  const fa = pageData(contacts)
  const record: any = { nickname: '东方', username: '', liaisons: '' }
  fillSamples(typing(record), fa, sampleFields)
  expect(record).toMatchObject({
    username: '东方有限公司',
    liaisons: [{ name: '东方' }],
    otherAccount: [{ payName: '微信' }],
  })

  // Only the contact is edited. The username still equals the sample for 东方, so it changes with
  // the name.
  record.liaisons[0].name = '林小满'
  record.nickname = '东方红'
  fillSamples(typing(record), fa, sampleFields)
  expect(record).toMatchObject({ username: '东方红有限公司', liaisons: [{ name: '林小满' }] })
})

test.each([
  ['a stored record', { nickname: '东方', _id: '1' }, 0],
  ['a record without a name', { nickname: '' }, 0],
  ['a change elsewhere', { nickname: '东方' }, 5],
])('%s gets no samples', (_, record, column) => {
  // Each record breaks one condition: it has an _id, lacks a name, or was edited in column 5.
  fillSamples(typing(record, column), pageData(contacts), sampleFields)
  expect(record).not.toHaveProperty('username')
})

test('an account brings along only what it knows', () => {
  const record = { nickname: '', city: '北京市', telphone: '1' }
  vi.useFakeTimers()
  // The empty city leaves 北京市 alone, the phone number replaces "1", and neither sex 0 nor the _id
  // reaches the record.
  bindAccount([0, 'selectData', record, { _id: 'u', nickname: '小林', city: '', telphone: '13800000000', sex: 0 }])
  vi.useRealTimers()
  expect(record).toEqual({ nickname: '小林', city: '北京市', telphone: '13800000000' })
})
