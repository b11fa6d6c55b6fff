import { expect, test } from 'vitest'
import { chinaTime } from './clock.ts'
import { documentNumbers, jobNumberOf, letterCodes, partnerNumbers, staffNumbers, valueToFind } from './numbers.ts'

const july = chinaTime(2025, 7)
const endOfJune = july - 1

function firstBut(taken: string[], numbers: Iterable<string>) {
  for (const number of numbers) if (!taken.includes(number)) return number
  return undefined
}

test.each<[string, Iterable<string>, string[], string | undefined]>([
  ['the first voucher', documentNumbers('SPCK', undefined, endOfJune), [], 'SPCK25061001'],
  ['the next month runs on', documentNumbers('SPCK', 'SPCK25061009', july), [], 'SPCK25071010'],
  ['beyond four digits', documentNumbers('SPCK', 'SPCK25069999', july), [], 'SPCK250710000'],
  ['and further', documentNumbers('SPCK', 'SPCK250710000', july), [], 'SPCK250710001'],
  ['after the table got another name', documentNumbers('CK', 'SPCK25061009', july), [], 'CK25071010'],
  ['after a number typed by hand', documentNumbers('CK', '老单据', july), ['CK25071001'], 'CK25071002'],
  ['a customer with four records', partnerNumbers('ABC01', 4), [], 'ABC01-1005'],
  ['one of which was deleted', partnerNumbers('ABC01', 3), ['ABC01-1004'], 'ABC01-1005'],
  ['the first member of staff', staffNumbers('4'), [], '1001'],
  ['a gap is filled', staffNumbers(4), ['1001', '1002', '1004'], '1003'],
  ['at most six digits', staffNumbers(9), [], '100001'],
  ['three without a length', staffNumbers(''), [], '101'],
  ['initials are filled up', letterCodes('CW', 4), [], 'CW00'],
  ['the last place changes first', letterCodes('SCB', 4), ['SCB0', 'SCB1', 'SCB2', 'SCB3'], 'SCB5'],
  ['then the one before', letterCodes('SCB', 4), letterCodes('SCB', 4).slice(0, 33), 'SC0Z'],
  ['long initials stay whole', letterCodes('SCYXB', 4), ['SCYXB'], 'SCY0B'],
  ['the first letter never changes', letterCodes('A', 1), ['A'], undefined],
])('%s', (_, numbers, taken, expected) => {
  expect(firstBut(taken, numbers)).toBe(expected)
})

test.each([
  ['0012', 12, true],
  ['A12', 'A12', true],
  ['A12', 'A012', false],
  ['1E3', '1000', false],
])('job numbers %j and %j: %j', (one, other, areSame) => {
  expect(jobNumberOf({ jobNum: one }) === jobNumberOf({ jobNum: other })).toBe(areSame)
})

test('a number that machines write, too, is looked for with and without its zeros', () => {
  expect(['0101', 'A01', ''].map((value) => valueToFind({ ignoresZeros: true }, value))).toEqual([101, 'A01', ''])
  expect(valueToFind({}, '0101')).toBe('0101')
})
