/*
 * Checks that empty lists get examples, and that a new name refreshes only untouched ones.
 */
import { expect, test } from 'vitest'
import { fillExamples } from './examples.calc.ts'

test('examples follow the name and leave what was entered', () => {
  const record: Record<string, any> = { name: '林小满', selfCertify: '', resume: '', skillCertify: '', payAccount: '' }
  fillExamples(record)
  expect(record.payAccount).toMatchObject([{ usName: '林小满' }])

  record.resume[0].groupName = '晨光纸业'
  record.name = '林小曼'
  // Without the former name, the old `usName` would pass for something the user had entered.
  fillExamples(record, '林小满')
  expect(record.payAccount).toMatchObject([{ usName: '林小曼' }])
  expect(record.resume).toMatchObject([{ groupName: '晨光纸业' }])
})
