/*
 * Checks how typed text becomes a filter for the server, how its reply becomes items, and how an
 * exact name leads to an id. A fake `call` stands in for the server, and `lastFilter` reads the
 * filter that the last request carried. The tests share one `fa`, but build their own columns,
 * because a search writes into the column's filter.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { pageData } from '#app/common/page/page.ts'
import { da } from '#app/common/data/da.ts'
import { itemsOf, idByName, search } from './lookups.ts'

/**
 * Vitest moves `vi.mock` above the imports, so the mock that its factory uses must be hoisted too.
 */
const call = vi.hoisted(() => vi.fn<(name: string, datar: Doc) => Promise<Doc>>())
vi.mock('#app/kit/cloud.ts', () => ({ call, TOKEN_KEY: '' }))
vi.mock('../edit-master/lookups.ts', () => ({ prepareColumns: vi.fn() }))

const fa = pageData({ tbname: 'T_test' })
const like = (word: string) => ({ $regex: word, $options: '$i' })
const lastFilter = () => call.mock.lastCall![1].matchObj

beforeEach(() => {
  da.gid = 'G'
  da.resTime = Date.now()
  // The reset also drops one-time replies that a test has queued but not used, so they cannot
  // reach the next test.
  call.mockReset().mockResolvedValue({ data: { data: [{ _id: '1', name: '林', value: '' }] } })
})

test('the user types a name and a size to search by both; if he then types only another name, the search keeps the size', async () => {
  // The name pattern is a text that has to be parsed first, the size pattern is already an object,
  // and `kind` is a plain text that must stay as it is.
  const datar = {
    tbname: 'T_a',
    matchObj: { name: "{$regex: '',$options: '$i'}", kind: '客户', size: like(''), gid: '' },
  }
  const column = { id: 'a', title: 'A', type: 'dropdown', datar } as Column
  await search(fa, column, '林 (3')
  expect(lastFilter()).toEqual({ name: like('林'), kind: '客户', size: like('\\(3'), gid: 'G' })
  await search(fa, column, '周')
  // One word fills just the first pattern. The size survives because the first search stored it in
  // `datar.matchObj` of this same column object.
  expect(lastFilter()).toEqual({ name: like('周'), kind: '客户', size: like('\\(3'), gid: 'G' })
})

test('a cell offers the names of found records; if the column has no search patterns, the user can type a name and a city, or a name with spaces', async () => {
  const column = { id: 'a', title: 'A', type: 'dropdown', datar: { tbname: 'T_a' }, colArr: [[], ['name', 'city']] }
  // The second record has no name, so its item has an empty value and is left out.
  call.mockResolvedValueOnce({ data: { data: [{ _id: '1', name: '林' }, { _id: '2' }] } })
  expect(await search(fa, column as unknown as Column, '林 深 x')).toEqual([{ value: '林', text: '林', id: '1' }])
  const named = [{ name: like('林'), city: like('深') }, { name: like('林 深 x') }]
  expect(lastFilter()).toEqual({ $and: [{ $or: named }], gid: 'G' })
})

test('a search without hits offers to add the record, a failed search does not', async () => {
  const column = { id: 'a', title: 'A', type: 'dropdown', datar: { tbname: 'T_a' } } as Column
  call.mockResolvedValueOnce({ data: { data: [] } })
  expect(await search(fa, column, '林')).toMatchObject([
    { group: 'AAA', name: '林', text: '没有 林 的记录，点击添加！', adds: '林' },
  ])
  call.mockRejectedValueOnce(new Error('offline'))
  expect(await search(fa, column, '林')).toBeUndefined()
  // without an answer the sheet does not say that there is no such record
  call.mockRejectedValueOnce(new Error('offline'))
  await expect(idByName(fa, column, '林')).rejects.toBe(false)
})

test('a typed name finds the record with exactly this name, even if many longer names contain the typed one', async () => {
  const column = { id: 'a', title: 'A', type: 'dropdown', datar: { tbname: 'T_a' }, colArr: [[], ['name']] }
  const longer = Array.from({ length: 20 }, (_, at) => ({ _id: `${at}`, name: `林${at}` }))
  // Twenty longer names fill a whole page of `search`, so the id can be found only by asking for
  // the exact name with `$in`.
  call.mockImplementation(async (_name, { matchObj }) => ({
    code: 200,
    data: { data: matchObj.name.$in ? [{ _id: 'meant', name: '林' }] : longer },
  }))
  expect(await idByName(fa, column as unknown as Column, '林')).toBe('meant')
})

test('a cell offers each text only once, together with the record of that name if there is one', () => {
  const found = [{ value: '林', text: '林', id: '1' }]
  // The blank text is dropped. The found 林 replaces the plain one but keeps its place, as a Map
  // does for a key set twice.
  expect(itemsOf({ source: ['', '林', '周', '周'] } as unknown as Column, found)).toEqual([
    found[0],
    { value: '周', text: '周', id: '' },
  ])
})
