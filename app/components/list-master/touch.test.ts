/*
 * Sends taps and long presses to toShow, selected1 and touchTicked, and checks which rows are
 * chosen and whether the list has reported the end of the choice. The last tap is kept in a module
 * variable of touch.ts, and the clock is real, so two taps in a row on the same row object count
 * as a double tap here. Each test makes new row objects, so a tap from an earlier test has no
 * effect.
 */
import { expect, test, vi } from 'vitest'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'
import goods from '#app/pages/tabbar/tabbar-5/group/production/product/data.ts'
import { rowsWithQuantity, tickedRows } from './list.ts'
import type { List } from './list.ts'
import { testList } from './testing.ts'
import { selected1, toShow, touchTicked } from './touch.ts'

vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(async () => []), zuvData: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))

const listOf = (opid: string, data: object = {}) => {
  const list = testList({ tbname: 'T_x' }, { opid, ...data })
  list.tbData = ['a', 'b', 'c'].map((_id) => ({ _id }))
  return list
}
const ids = (rows: { _id?: string }[]) => rows.map(({ _id }) => _id).join('')
const hasEnded = (list: List) => vi.mocked(list.$emit).mock.calls.some(([, [, kind]]) => kind === 'uncheck')

test.each([
  ['open lines', 'waitId', {}],
  ['open items of a partner', 'supplierId', {}],
  ['what partners owe', 'NoEndId', {}],
  ['shifts for a position', 'SelId', { sign: '1' }],
  ['deliveries for a receipt', 'SeMainId', { sign: '1' }],
])('in a list of %s a tap ticks or unticks a row, and the choice ends when no tick is left', (_, opid, data) => {
  const list = listOf(opid, data)
  const [a, b] = list.tbData
  selected1(list, a!)
  // The taps alternate between b and a, so none counts as a second tap, however fast they follow.
  // The long press is not recorded as a tap.
  touchTicked(list, [1, 'uncheck', b!, 'name'])
  expect(ids(tickedRows(list))).toBe('ab')
  touchTicked(list, [0, 'uncheck', a!, 'name'])
  expect([ids(tickedRows(list)), hasEnded(list)]).toEqual(['b', false])
  // the user taps the box of the row: the box first removes its tick, then tells the list
  b!.check = '0'
  touchTicked(list, [-1, 'btnChange', b!, 'check'])
  expect(hasEnded(list)).toBe(true)
})

test('a quick second tap on a card, or on its box, leaves the card ticked', () => {
  const list = listOf('waitId')
  const [a, b, c] = list.tbData
  toShow(list, [0, 'toShow', a!, 'name'])
  touchTicked(list, [0, 'uncheck', a!, 'name'])
  touchTicked(list, [1, 'uncheck', b!, 'name'])
  touchTicked(list, [1, 'uncheck', b!, 'name'])
  // The box has already set the tick when the list hears of it. The first change is kept; the
  // second, to 0, is turned back to 1.
  for (const check of ['1', '0']) {
    c!.check = check
    touchTicked(list, [-1, 'btnChange', c!, 'check'])
  }
  expect(ids(tickedRows(list))).toBe('abc')
})

test('in a list where the user ticks records to delete them, a tap beside the boxes ends the choice', () => {
  const list = listOf('id')
  const [a, b] = list.tbData
  selected1(list, a!)
  touchTicked(list, [1, 'uncheck', b!, 'name'])
  expect([ids(tickedRows(list)), hasEnded(list)]).toEqual(['a', true])
})

test('once the user has entered a quantity for one article, a tap on another article sets its quantity to 1, unless it is sold out', async () => {
  const list = testList(goods, { opid: 'editId', sign: '1' })
  list.fa.config.img3 = 'affirm.png'
  list.tbData = [{ _id: 'a', selectQuantity: 5 }, { _id: 'b' }, { _id: 'c', isStatistics: '1', existCount: 0 }]
  vi.mocked(rowsOf).mockResolvedValue([{ existCount: 0 }])
  // With '+' there would be no limit, and the sold-out article would keep its 1.
  da.mainDetail = { symbols: '-' }
  for (const row of list.tbData) toShow(list, [0, 'toShow', row, 'name'])
  // c gets 1 at once and falls back to 0 only after the stock has been asked for, hence the poll.
  await expect.poll(() => rowsWithQuantity(list).map(({ selectQuantity }) => selectQuantity)).toEqual([5, 1])
})
