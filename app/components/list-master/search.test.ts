import { expect, test } from 'vitest'
import type { ZuvEvt } from '#model/request.ts'
import { col, phone } from '#app/words/columns.ts'
import { filterOf, searchRequest, stillWanted, wordFilter } from './search.ts'

const has = (text: string) => ({ $regex: text, $options: '$i' })

test.each([
  ['王 12', { name: has('王'), phone: 12 }],
  ['0', { name: has('0') }],
  ['', { name: has('') }],
  ['a  b', { name: has('a'), phone: has(''), city: has('b') }],
  ['1号(东)', { name: has('1号\\(东\\)') }],
  ['a b c d', { name: has('a'), phone: has('b'), city: has('c') }],
  ['纸盒 1,000元', { name: has('纸盒'), phone: 1000 }],
  ['1,000元', { name: has('1,000元') }],
  ['+86 130 0000 0002', { name: 13_000_000_002 }],
])('%j asks for %j', (text, filter) => {
  const columns = [col('name', '名称', 'text'), col('phone', '电话', 'number'), col('city', '城市', 'city')]
  expect(wordFilter(text, columns)).toEqual(filter)
})

test('a phone number alone is looked for wherever a record keeps one', () => {
  const items = [{ name: 'name' }, { name: 'mobile', inputmode: 'tel' as const }]
  const columns = [
    col('name', '名称', 'text'),
    col('phone', '电话', 'text', phone),
    col('people', '人', 'array', { items }),
  ]
  const sought = has('13000000002')
  expect(wordFilter('+86 130 0000 0002', columns)).toEqual({ $or: [{ phone: sought }, { 'people.mobile': sought }] })
})

test('lines are found by the words that find their goods, and by their own name', () => {
  const goods = { mainID: 'gid', tb_options: { columns: [col('name', '名称', 'text'), col('size', '尺寸', 'text')] } }
  const lookupObj = { from: 'T_goods', localField: 'productId', foreignField: '_id', as: 'quote' }
  const own: ZuvEvt = { datar: { tbname: 'T_x', M_action: 'ChaXun', lookupObj } }
  const matchObj = { name: has('纸盒'), size: has('大'), gid: '' }
  expect(filterOf('纸盒 大', { quote: goods } as any, own)).toEqual({
    $or: [{ productId: { $refersTo: { tbname: 'T_goods', matchObj } } }, { name: has('纸盒 大') }],
  })
})

test.each([
  ['words typed after the form asked', { name: has('a') }, { name: has('b') }, { name: has('a') }],
  ['a form that asked after the words', { name: has('a') }, { name: has('b') }, { name: has('b') }, {}],
  ['words that were deleted', { name: has('') }, { name: has('b') }, { name: has('b') }],
  ['both, in fields of their own', { name: has('a') }, { price: 5 }, { name: has('a'), price: 5 }, {}],
])(
  'of two wishes for a field the newer counts: %s',
  (_, words, searchFilter, matchObj, before = searchFilter as object) => {
    const own: ZuvEvt = { datar: { tbname: 'T_x', M_action: 'ChaXun' } }
    const wanted = stillWanted(words, before, searchFilter)
    expect(searchRequest({ pageSize: 10, searchFilter } as any, own, wanted).datar.matchObj).toEqual(matchObj)
  },
)

test('a search cannot leave the scope of its list', () => {
  const own: ZuvEvt = { datar: { tbname: 'T_x', M_action: 'ChaXun', matchObj: { gid: 'ours' }, pageSize: 500 } }
  const fa = { pageSize: 10, searchFilter: { price: { $gte: 1 }, gid: has('theirs') } } as any
  expect(searchRequest(fa, own, { name: has('a') }).datar).toEqual({
    tbname: 'T_x',
    M_action: 'ChaXun',
    matchObj: { name: has('a'), price: { $gte: 1 }, gid: 'ours' },
    page: 1,
    pageSize: 10,
  })
  expect(own.datar.matchObj).toEqual({ gid: 'ours' })
})
