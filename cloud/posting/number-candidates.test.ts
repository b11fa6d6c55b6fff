import { expect, test } from 'vitest'
import { chinaTime } from '#model/clock.ts'
import { documentNumbers, letterCodes, partnerNumbers, staffNumbers } from './number-candidates.ts'

const july = chinaTime(2025, 7)
const endOfJune = july - 1

function firstBut(taken: string[], numbers: Iterable<string>) {
  for (const number of numbers) if (!taken.includes(number)) return number
  return undefined
}

test.each<[string, Iterable<string>, string[], string | undefined]>([
  ['the first voucher', documentNumbers('SPCK', undefined, endOfJune), [], 'SPCK25061001'],
  ['the sequence runs on in the next month', documentNumbers('SPCK', 'SPCK25061009', july), [], 'SPCK25071010'],
  ['the sequence grows beyond four digits', documentNumbers('SPCK', 'SPCK25069999', july), [], 'SPCK250710000'],
  ['the sequence runs on with five digits', documentNumbers('SPCK', 'SPCK250710000', july), [], 'SPCK250710001'],
  ['the sequence runs on after the table was renamed', documentNumbers('CK', 'SPCK25061009', july), [], 'CK25071010'],
  [
    'the sequence starts anew if a user has typed a word as the number of the newest voucher',
    documentNumbers('CK', '老单据', july),
    ['CK25071001'],
    'CK25071002',
  ],
  ['a customer with four records', partnerNumbers('ABC01', 4), [], 'ABC01-1005'],
  ['a customer with four records, one of which was deleted', partnerNumbers('ABC01', 3), ['ABC01-1004'], 'ABC01-1005'],
  ['the first member of staff', staffNumbers('4'), [], '1001'],
  ['a gap is filled', staffNumbers(4), ['1001', '1002', '1004'], '1003'],
  ['a staff number has at most six digits', staffNumbers(9), [], '100001'],
  ['a staff number has three digits if no length is set', staffNumbers(''), [], '101'],
  ['a code of two initials is filled up with zeros', letterCodes('CW', 4), [], 'CW00'],
  [
    'the last place of a code changes first, and is never a 4',
    letterCodes('SCB', 4),
    ['SCB0', 'SCB1', 'SCB2', 'SCB3'],
    'SCB5',
  ],
  [
    'when the last place has come to Z, the one before it changes',
    letterCodes('SCB', 4),
    letterCodes('SCB', 4).slice(0, 33),
    'SC0Z',
  ],
  [
    'a code with five initials and a set length of 4 keeps its last letter: SCY0B follows SCYXB',
    letterCodes('SCYXB', 4),
    ['SCYXB'],
    'SCY0B',
  ],
  ['the first letter of a code never changes', letterCodes('A', 1), ['A'], undefined],
])('a new record gets the best free number: %s', (_, numbers, taken, expected) => {
  expect(firstBut(taken, numbers)).toBe(expected)
})
