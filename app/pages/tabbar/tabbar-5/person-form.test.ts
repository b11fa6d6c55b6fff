/*
 * Checks how a new form is filled, first with samples derived from the name, then with the data of
 * a picked account. Both functions change the record in place and remember in fa.memory what they
 * have filled in, so steps that belong together must share one fa and one record. Before storing,
 * dropSamples uses that memory to remove samples that the user has left untouched.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import contacts from './group/groupBook/data.ts'
import { sampleFields } from './group/groupBook/samples.calc.ts'
import staff from './group/personnel/staff/data.ts'
import { dropSamples } from '#app/common/record/samples.ts'
import { bindAccount, defaultProfile, fillSamples, fillPersonSamples } from './person-form.calc.ts'

/**
 * Column 0 holds the name, and fillSamples ignores edits in other columns.
 */
const typingEvent = (record: object, column = 0): [number, string, any] => [column, 'calculate', record]

test('the form of a new contact shows sample values that follow its name, and keeps what the user has typed', () => {
  const fa = pageData(contacts)
  const record: any = { nickname: '东方', username: '', liaisons: '' }
  fillSamples(typingEvent(record), fa, sampleFields)
  expect(record).toMatchObject({
    username: '东方有限公司',
    liaisons: [{ name: '东方' }],
    otherAccount: [{ payName: '微信' }],
  })

  // The contact now differs from the sample for 东方 and is kept, while the username still equals
  // its sample and follows the new name.
  record.liaisons[0].name = '林小满'
  record.nickname = '东方红'
  fillSamples(typingEvent(record), fa, sampleFields)
  expect(record).toMatchObject({ username: '东方红有限公司', liaisons: [{ name: '林小满' }] })
})

test('in a draft that an earlier version of the app has stored, the samples still follow the name', () => {
  const fa = pageData(contacts)
  // The memory holds just the name. fillSamples rebuilds the old samples from it to see which
  // fields are untouched.
  fa.memory = { sampled: '东方' }
  const record: any = { nickname: '东方红', ...sampleFields('东方') }
  fillSamples(typingEvent(record), fa, sampleFields)
  expect(record.username).toBe('东方红有限公司')
})

test.each([
  ['a stored record', { nickname: '东方', _id: '1' }, 0],
  ['a record without a name', { nickname: '' }, 0],
  ['a record in which another field changes', { nickname: '东方' }, 5],
])('%s gets no samples', (_, record, column) => {
  fillSamples(typingEvent(record, column), pageData(contacts), sampleFields)
  expect(record).not.toHaveProperty('username')
})

test('the form of a new worker shows sample values, and does not store those that the user leaves untouched', () => {
  const fa = pageData(staff)
  // An empty text and an empty list both count as unfilled, as do missing fields.
  const record: any = { name: '东方', payAccount: '', resume: [] }
  const type = (name: string) => fillPersonSamples(typingEvent(Object.assign(record, { name })), fa)
  type('东方')
  type('东方红')
  // Only the number is changed, so the address beside it is still a sample and is emptied, while
  // the name 身份证 stays.
  record.selfCertify[0].certifyNmu = '440301199001011234'
  record.resume.push({ starDate: '', endDate: '', groupName: '青木', positionName: '' })
  dropSamples(record, fa.memory.samples)
  expect(record).toMatchObject({
    selfCertify: [{ name: '身份证', certifyNmu: '440301199001011234', address: '' }],
    resume: [{ starDate: '', endDate: '', groupName: '青木', positionName: '' }],
    skillCertify: [],
    payAccount: [],
  })
})

test('if the user types the former company of a new worker, and keeps the sample position 职员, the form stores both', () => {
  const fa = pageData(staff)
  const record: any = { name: '东方' }
  fillPersonSamples(typingEvent(record), fa)
  // 职员 equals the sample but stays, because the company beside it was typed.
  Object.assign(record.resume[0], { groupName: '青木', positionName: '职员' })
  dropSamples(record, fa.memory.samples)
  expect(record.resume).toMatchObject([{ groupName: '青木', positionName: '职员' }])
})

describe('when the user picks an account for a member of staff', () => {
  // Read from the table, since bindAccount treats a city equal to the column's default as
  // untouched.
  const city = staff.tb_options.columns.find(({ id }) => id === 'city')!.defaultVal
  const newForm = () => ({ name: '', sex: '0', birthday: '', telphone: '', city })
  const typed = { name: '林建国', sex: '1', birthday: 473385600000, telphone: '13800000001', city: '广东省东莞市' }
  const account = {
    nickname: '小林',
    sex: '0',
    birthday: '1991-03-08',
    telphone: '13800000002',
    city: '福建省厦门市',
    address: '',
  }
  // An empty value is not copied, so the expected record must have no address from this account.
  const { address: _empty, ...accountValues } = account

  // bindAccount schedules a message one second ahead. With the clock standing still it doesn't
  // open during a test.
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  test.each([
    ['the account fills the empty fields', newForm(), [account], { ...newForm(), ...accountValues }],
    ['the account overwrites no field that the user has typed', typed, [account], { ...typed, nickname: '小林' }],
    [
      'the account replaces the values of another one, picked by mistake',
      newForm(),
      [{ nickname: '小周', sex: '1', telphone: '13800000003', address: '一街' }, account],
      { ...newForm(), ...accountValues, address: '' },
    ],
    ['the form does not copy the default values of a new account', newForm(), [defaultProfile], newForm()],
    ['the form does not copy a masked phone number', newForm(), [{ telphone: '138****0002' }], newForm()],
  ])('%s', (_, before, picked, after) => {
    // The record is copied because bindAccount writes into it. All picks share one fa: the second
    // pick finds 一街 in its memory and empties the address again, as the new account has none.
    const [fa, record] = [pageData(staff), { ...before }]
    for (const one of picked) bindAccount([0, 'selectData', record, one], fa)
    expect(record).toEqual(after)
  })
})
