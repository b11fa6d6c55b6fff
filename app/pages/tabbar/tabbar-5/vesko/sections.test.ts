/*
 * Checks the arranging of sections on short lists in which each character is the title of one
 * section, so that a whole order can be compared as one string.
 */
import { expect, test } from 'vitest'
import { add, move, remove } from './sections.calc.ts'

const sections = (titles: string) => [...titles].map((title) => ({ title, content: '' }))
const read = (list: { title: string }[]) => list.map(({ title }) => title).join('')

// Each row gives the place, the way, the expected result and the order afterwards. In the first, 甲
// at place 1 changes places with 乙, so 2 is returned.
test.each<[string, number, -1 | 1, number | string, string]>([
  ['a section moves down past the next one', 1, 1, 2, '头乙甲'],
  ['a section moves up past the one before', 2, -1, 1, '头乙甲'],
  ['no section moves above the first one, which is fixed', 1, -1, '已经处于置顶，无法上移', '头甲乙'],
  ['the last section stays at the end', 2, 1, '已经处于置底，无法下移', '头甲乙'],
  ['nothing moves if no section is chosen', -1, 1, -1, '头甲乙'],
])('the administrator arranges the about page: %s', (_, place, way, result, order) => {
  const list = sections('头甲乙')
  expect([move(list, place, way), read(list)]).toEqual([result, order])
})

test('after the administrator has deleted a section, the next one, if any, is chosen; the first can’t be deleted', () => {
  const list = sections('头甲乙')
  expect([remove(list, 1), read(list)]).toEqual([1, '头乙'])
  // 乙 had moved up to place 1; once it is gone, nothing follows, hence -1.
  expect([remove(list, 1), read(list)]).toEqual([-1, '头'])
  expect([remove(list, 0), read(list)]).toEqual([-1, '头'])
  add(list)
  expect(list[1]).toEqual({ title: '标题1', content: '内容' })
})
