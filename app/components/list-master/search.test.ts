/*
 * Follows a search from the typed text to the request. `wordFilter` and `filterOf` turn text into
 * conditions, `stillWanted` drops those that a changed form replaces, and `searchRequest` joins
 * the rest with the form and the scope of the list. The results are compared as plain objects, and
 * no request is sent. Some tests use the tables of real pages, others small columns made here.
 */
import { expect, test } from 'vitest'
import type { ZuvEvt } from '#model/request.ts'
import { pageData } from '#app/common/page/page.ts'
import friends from '#app/pages/tabbar/tabbar-2/data.ts'
import accounts from '#app/pages/tabbar/tabbar-5/data.ts'
import receipts from '#app/pages/tabbar/tabbar-5/group/finance/inMoney/data.ts'
import deliveries from '#app/pages/tabbar/tabbar-5/group/production/outProduct/data.ts'
import { checks, col, phone } from '#app/words/columns.ts'
import { filterOf, searchRequest, stillWanted, wordFilter } from './search.ts'

/**
 * The condition expected for a text. Special characters must be passed already escaped, as in the
 * case with brackets.
 */
const has = (text: string) => ({ $regex: text, $options: '$i' })

// The third value is the whole text, which is also sought in the first column; without it the
// plain filter is expected. In 'a b c d' the fourth word has no column left and counts only there.
// The 17 digits stay a text because a number that long would be rounded.
test.each([
  ['王 12', { name: has('王'), phone: 12 }, '王 12'],
  ['0', { name: has('0') }],
  ['', { name: has('') }],
  ['a  b', { name: has('a'), phone: has(''), city: has('b') }, 'a  b'],
  ['1号(东)', { name: has('1号\\(东\\)') }],
  [' 王　12。', { name: has('王'), phone: 12 }, '王 12'],
  ['a b c d', { name: has('a'), phone: has('b'), city: has('c') }, 'a b c d'],
  ['纸盒 1,000元', { name: has('纸盒'), phone: 1000 }, '纸盒 1,000元'],
  ['1,000元', { name: has('1,000元') }],
  ['+86 130 0000 0002', { name: 13_000_000_002 }],
  ['69012345678901234', { name: has('69012345678901234') }],
  ['1E999', { name: has('1E999') }],
])('the text %j searches for %j', (text, filter, name = '') => {
  const columns = [col('name', '名称', 'text'), col('phone', '电话', 'number'), col('city', '城市', 'city')]
  expect(wordFilter(text, columns)).toEqual(name ? { $and: [{ $or: [filter, { name: has(name) }] }] } : filter)
})

test('a typed phone number is searched in the first phone column, and among the numbers of contact persons', () => {
  const items = [{ name: 'name' }, { name: 'mobile', inputmode: 'tel' as const }]
  const columns = [
    col('name', '名称', 'text'),
    col('phone', '电话', 'text', phone),
    col('people', '人', 'array', { items }),
  ]
  // Here the number is sought as a text, and the name column is left out. In the table above no
  // column is marked for phones, so the same input became a plain number in the first column.
  const sought = has('13000000002')
  expect(wordFilter('+86 130 0000 0002', columns)).toEqual({
    $and: [{ $or: [{ phone: sought }, { 'people.mobile': sought }] }],
  })
})

test.each([
  ['SPCK250111197', 'SPCK250111197'],
  ['wjmg0-1071', 'wjmg0-1071'],
  ['CK25011071。', 'CK25011071'],
])('a search for %s finds the record with this number, and records that have it in their name', (text, number) => {
  const numbered = { funs: [checks.fills('formCodeNumber')] }
  const columns = [
    col('supplier', '客户', 'text'),
    col('type', '类型', 'text'),
    col('outNumber', '单号', 'text', numbered),
  ]
  const $or = [{ supplier: has(number) }, { outNumber: has(number) }]
  expect(wordFilter(text, columns)).toEqual({ $and: [{ $or }] })
  // Neither word has a digit, so neither can be a record number.
  expect(JSON.stringify(wordFilter('林 商品', columns))).not.toContain('outNumber')
})

test.each([
  ['people by their nicknames', accounts, 'uni-id-users', { nickname: has('林一') }],
  ['unpaid deliveries by customer or by number', receipts, 'T_outProduct', { supplier: has('林一') }],
])('a list finds %s', (_, table, tbname, filter) => {
  // Both cases get the same `quote`, but its columns are searched only if the request asks for the
  // table of `quote`.
  const fa = { ...pageData(table), quote: pageData(deliveries) }
  const own: ZuvEvt = { datar: { tbname, M_action: 'ChaXun' } }
  expect(filterOf('林一', fa, own)).toEqual(filter)
  expect(JSON.stringify(filterOf('SPCK2501', fa, own)).includes('outNumber')).toBe(tbname === 'T_outProduct')
})

test('a user who looks for friends can also search for companies, by their names', () => {
  // The filter must exist, even if empty: without it `searchRequest` ignores the chosen source and
  // uses the request of the list.
  const fa = { ...pageData(friends), searchFilter: {} }
  for (const source of fa.searchTbnames!) source.check = source._id === 'T_group'
  const own: ZuvEvt = { datar: { tbname: 'uni-id-users', M_action: 'ChaXun' } }
  const { datar } = searchRequest(fa, own, filterOf('纸盒厂 二部', fa, own))
  // The words were placed in a column of the friends page; the request must name the field as the
  // companies' table stores it.
  expect(JSON.stringify(datar.matchObj)).toContain(JSON.stringify({ groupname: has('纸盒厂 二部') }))
})

// The words are tried on the goods through `productId`, one word per column or all in the name,
// and as a whole on the line's own name.
test('a line is found when its goods or its own name fit the typed words', () => {
  const goods = { mainID: 'gid', tb_options: { columns: [col('name', '名称', 'text'), col('size', '尺寸', 'text')] } }
  const lookupObj = { from: 'T_goods', localField: 'productId', foreignField: '_id', as: 'quote' }
  const own: ZuvEvt = { datar: { tbname: 'T_x', M_action: 'ChaXun', lookupObj } }
  const named = [{ name: has('纸盒'), size: has('大') }, { name: has('纸盒 大') }]
  const matchObj = { $and: [{ $or: named }], gid: '' }
  expect(filterOf('纸盒 大', { quote: goods } as any, own)).toEqual({
    $or: [{ productId: { $refersTo: { tbname: 'T_goods', matchObj } } }, { name: has('纸盒 大') }],
  })
})

/**
 * Both alternatives search `name`, so a later change of the name in the form replaces the whole
 * condition.
 */
const twoWords = { $and: [{ $or: [{ name: has('a'), size: has('9') }, { name: has('a 9') }] }] }
const emptyForm = {}
/**
 * The alternatives share no field, so the form's name replaces nothing and both conditions stay.
 */
const number = { $and: [{ $or: [{ name: has('a12') }, { number: has('a12') }] }] }

// A case that ends with `emptyForm` has a form that changed after the typing. Without it the form
// before equals the form now, so nothing counts as changed and the words win, unless they are
// empty.
test.each([
  ['the words, if he typed them last', { name: has('a') }, { name: has('b') }, { name: has('a') }],
  ['the form, if he changed it last', { name: has('a') }, { name: has('b') }, { name: has('b') }, emptyForm],
  ['the form, after he deleted the words', { name: has('') }, { name: has('b') }, { name: has('b') }],
  ['both, if they ask for different fields', { name: has('a') }, { price: 5 }, { name: has('a'), price: 5 }, emptyForm],
  ['two words, if he typed them last', twoWords, { name: has('b') }, twoWords],
  ['the form, if he changed it after typing two words', twoWords, { name: has('b') }, { name: has('b') }, emptyForm],
  ['both, if the word may also be the number of a record', number, { name: has('b') }, { name: has('b'), ...number }],
])(
  'when a user both types words and fills in the filter form, the search follows %s',
  (_, words, searchFilter, matchObj, formBefore = searchFilter as object) => {
    const own: ZuvEvt = { datar: { tbname: 'T_x', M_action: 'ChaXun' } }
    const wanted = stillWanted(words, formBefore, searchFilter)
    expect(searchRequest({ pageSize: 10, searchFilter } as any, own, wanted).datar.matchObj).toEqual(matchObj)
  },
)

// The form asks for another `gid`, but the list's own value wins because the scope is applied
// last. The `$and` lists are joined, since either one alone would drop conditions, and the page
// size comes from the page: 10, not 500.
test('a search cannot leave the scope of its list', () => {
  const open = { $or: [{ used: 0 }, { rest: 5 }] }
  const matchObj = { gid: 'ours', $and: [open] }
  const own: ZuvEvt = { datar: { tbname: 'T_x', M_action: 'ChaXun', matchObj, pageSize: 500 } }
  const fa = { pageSize: 10, searchFilter: { price: { $gte: 1 }, gid: has('theirs') } } as any
  const number = { $or: [{ name: has('a1') }, { number: has('a1') }] }
  expect(searchRequest(fa, own, { name: has('a'), $and: [number] }).datar).toEqual({
    tbname: 'T_x',
    M_action: 'ChaXun',
    matchObj: { name: has('a'), price: { $gte: 1 }, gid: 'ours', $and: [number, open] },
    page: 1,
    pageSize: 10,
  })
  // The list's own request must stay as it was, or the next search would start from an already
  // narrowed scope.
  expect(own.datar.matchObj).toEqual({ gid: 'ours', $and: [open] })
})
