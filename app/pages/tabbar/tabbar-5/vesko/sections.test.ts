import { expect, test } from 'vitest'
import { add, move, remove } from './sections.calc.ts'

const sections = (titles: string) => [...titles].map((title) => ({ title, content: '' }))
const read = (list: { title: string }[]) => list.map(({ title }) => title).join('')

test.each<[string, number, -1 | 1, number | string, string]>([
  ['down past the next one', 1, 1, 2, '头乙甲'],
  ['up past the one before', 2, -1, 1, '头乙甲'],
  ['never over the head', 1, -1, '已经处于置顶，无法上移', '头甲乙'],
  ['nor past the end', 2, 1, '已经处于置底，无法下移', '头甲乙'],
  ['without a choice nowhere', -1, 1, -1, '头甲乙'],
])('a section moves %s', (_, place, way, result, order) => {
  const list = sections('头甲乙')
  expect([move(list, place, way), read(list)]).toEqual([result, order])
})

test('after a deletion the next section is chosen; the head can’t be deleted', () => {
  const list = sections('头甲乙')
  expect([remove(list, 1), read(list)]).toEqual([1, '头乙'])
  expect([remove(list, 1), read(list)]).toEqual([-1, '头'])
  expect([remove(list, 0), read(list)]).toEqual([-1, '头'])
  add(list)
  expect(list[1]).toEqual({ title: '标题1', content: '内容' })
})
