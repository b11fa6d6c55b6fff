import { expect, test } from 'vitest'
import { isNumeric, toNumber } from './amount.ts'
import { evaluate } from './formula.ts'
import { jobNumberOf } from './numbers.ts'
import { readNumber } from './typed-number.ts'
import { phoneOf } from './phone.ts'

// a user can paste a text of millions of characters: a careless regular expression would be busy with it for days
test.each<[string, (text: string) => unknown, unknown?]>([
  ['amount', toNumber, 0],
  ['staff number', (jobNum) => jobNumberOf({ jobNum })],
  ['phone number', phoneOf],
  ['typed number', readNumber],
])('the app sees within a moment that a text of millions of characters is no %s', (_, read, expected) => {
  for (const [part, end] of [
    ['0', 'x'],
    ['1', '..'],
    [' ', 'x'],
    ['\u0316\u0301', 'x'], // accents, which `normalize` has to sort
  ]) {
    const text = `1${part!.repeat(4_000_000)}${end}`
    expect(read(text) === (expected ?? text)).toBe(true)
  }
})

test('a number has at most 50 characters, as in the database', () => {
  expect(['1'.repeat(50), '1'.repeat(51)].map(isNumeric)).toEqual([true, false])
})

test('an endless formula is refused, and so is one with a value of endless brackets', () => {
  const column = { titles: ['尺寸'], ids: ['size'], record: { size: '('.repeat(100_000) } }
  for (const formula of ['尺寸*'.repeat(100_000), '尺寸']) expect(evaluate(formula, [column]).result).toBe(false)
})
