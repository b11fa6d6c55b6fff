/*
 * Checks which of five fixed choices `anyWordOf` keeps: those that contain at least one typed
 * word, or all five when only spaces are typed.
 */
import { expect, test } from 'vitest'
import { anyWordOf } from './search-text.ts'

test.each([
  ['白卡纸　双灰。', ['白卡纸', '双灰板']],
  ['a4', ['A4纸']],
  ['A4  ', ['A4纸']],
  ['130 0000 0002', ['13000000002']],
  [' ', ['白卡纸', '双灰板', 'A4纸', '13000000002', '12']],
  ['1', ['13000000002', '12']],
])('a combo box in which the user types %j offers %j', (text, offered) => {
  // 12 is a number, so the choices become strings before they are compared.
  const candidates = ['白卡纸', '双灰板', 'A4纸', '13000000002', 12]
  expect(candidates.map(String).filter((one) => anyWordOf(text)(one))).toEqual(offered)
})
