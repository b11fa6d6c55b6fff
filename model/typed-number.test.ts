import { expect, test } from 'vitest'
import { readNumber } from './typed-number.ts'

test.each([
  ['500元', '500'],
  ['1,200', '1200'],
  ['-1,234,567.50', '-1234567.50'],
  [' 12 ', '12'],
  ['１２．５', '12.5'],
  ['3。5', '3.5'],
  ['12,5', '12.5'],
  ['0,125', '0.125'],
  ['¥ 80', '80'],
  ['20张', '20'],
  ['-', ''],
  ['1.', '1.'],
])('a user who types %j into a field for numbers means %j', (text, number) => expect(readNumber(text)).toBe(number))

test.each(['1.5万', '10%', '3-5', '1,2000', '2打', '1e5', '5 6', '三百', '1.200,50', '5²'])(
  'the typed text %j could mean several numbers, or none, and stays as it is',
  (text) => expect(readNumber(text)).toBe(text),
)
