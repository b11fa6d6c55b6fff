/*
 * Stores one record and computes a table of expressions from it twice, once through a query for
 * single records and once through a grouped query, and expects the same value from both. A second
 * table holds expressions that must be refused with status 400. The record is inserted once at the
 * top level and no test changes it, so the tests don't depend on their order.
 */
import { expect, test } from 'vitest'
import { insert, read } from './index.ts'
import { testDatabase } from './testing.ts'

const db = await testDatabase(['T_work'])
const mayReadAll = async () => ({ rows: {} })

await insert(db, 'T_work', [
  {
    _id: 'one',
    name: '张',
    amount: '0.2',
    quantity: 0.1,
    empty: '',
    nothing: null,
    long: '9007199254740991',
    register_date: Date.UTC(2024, 11, 31, 16, 30),
    position: { wage: { name: '月薪' } },
    detail: [{ amount: 1.1, lines: ['a'] }, { amount: '2.2' }, { amount: 'x' }, {}],
  },
])

/**
 * The ISO text counts as 0 milliseconds and the last term adds eight hours, so 2024-12-31 16:30
 * UTC becomes 2025-01-01 00:30. The year and the month change too, so a lost term shows up even in
 * `%Y-%m`.
 */
const [BEGINNING_OF_1970, EIGHT_HOURS] = ['1970-01-01T00:00:00.000Z', 28_800_000]
const inChina = { $add: [BEGINNING_OF_1970, '$register_date', EIGHT_HOURS] }

// JavaScript computes these values for single records, and SQL computes them for groups: the results must be equal
test.each<[unknown, unknown]>([
  ['$name', '张'],
  ['$position.wage.name', '月薪'],
  ['$detail.amount', [1.1, '2.2', 'x']],
  ['$detail.lines', [['a']]],
  ['$missing.field', undefined],
  ['加工款', '加工款'],
  [[], []],
  [
    [1, '$name'],
    [1, '张'],
  ],
  [{ $arrayElemAt: ['$detail', 0] }, { amount: 1.1, lines: ['a'] }],
  [{ $arrayElemAt: ['$detail.amount', -1] }, 'x'],
  [{ $arrayElemAt: ['$name', 0] }, undefined],
  [{ $arrayElemAt: ['$detail', 9] }, undefined],
  [{ $ifNull: ['$nothing', '$missing', '$amount', '$name'] }, '0.2'],
  [{ $ifNull: ['$empty', '$amount'] }, ''],
  [{ $ifNull: ['$missing', '$nothing'] }, undefined],
  [{ $sum: '$detail.amount' }, 3.3],
  [{ $sum: ['$amount', '$quantity', '$empty'] }, 0.3],
  [{ $sum: '$missing' }, 0],
  [{ $sum: ['$long', '$empty'] }, 9007199254740991],
  [{ $add: ['$amount', '$quantity'] }, 0.3],
  [{ $add: ['$amount', '$empty'] }, undefined],
  // a function of PostgreSQL takes at most 100 arguments
  [{ $add: Array(300).fill('$quantity') }, 30],
  [Array(150).fill('$name'), Array(150).fill('张')],
  [{ $dateToString: { format: '%Y-%m', date: inChina } }, '2025-01'],
  [{ $dateToString: { format: '%Y年"%m"\\%d %H:%M:%S.%L %%', date: inChina } }, '2025年"01"\\01 00:30:00.000 %'],
  [{ $dateToString: { format: '%Y', date: '$empty' } }, undefined],
  [{ $dateToString: { format: '%Y', date: Number.MIN_VALUE } }, '1970'],
  [{ $dateToString: { format: '%Y', date: { $add: ['$register_date', 9e15] } } }, undefined],
])('the expression %j gives %j', async (source, expected) => {
  const ask = async (M_action: 'ChaXun' | 'ChaXunFLSUM', more: object) =>
    (await read(db, { tbname: 'T_work', M_action, ...more }, mayReadAll)).data![0].value
  expect(await ask('ChaXun', { projectObj: { value: source } })).toEqual(expected)
  // The null `_id` puts the one record in a single group, and `$first` takes its value. A missing
  // value may arrive as null here, while JavaScript gives undefined, so null is turned into
  // undefined before the comparison.
  expect((await ask('ChaXunFLSUM', { pushObj: { _id: null, value: { $first: source } } })) ?? undefined).toEqual(
    expected,
  )
})

// Each entry breaks another rule: an unknown operator, two operators in one object, an unknown
// date part, an empty name in a path, an index that is no integer, and an empty list of choices.
test.each([
  { $function: 'x' },
  { $sum: 1, $add: 1 },
  { $dateToString: { format: '%q' } },
  '$a..b',
  { $arrayElemAt: ['$a', 'x'] },
  { $ifNull: [] },
])('the expression %j is refused', async (value) => {
  const asked = read(db, { tbname: 'T_work', M_action: 'ChaXun', projectObj: { value } }, mayReadAll)
  await expect(asked).rejects.toMatchObject({ status: 400 })
})
