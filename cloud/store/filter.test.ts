/*
 * Runs filters against a small table and compares the ids found with the expected ones, both
 * through `find` and through the condition that `piecemeal` builds. Other tests look at the SQL
 * text of `where` without running it, to see which conditions get a time limit and what hidden
 * fields do. The last test compares a table that has an index of text pieces with one that has
 * none. The records of `T_Product` are inserted once and only read afterwards, so all its tests
 * share them.
 */
import { expect, test } from 'vitest'
import type { Filter } from '#model/request.ts'
import { sourceOf } from './collections.ts'
import { ensureCollections, find, insert, sql } from './index.ts'
import { where } from './filter.ts'
import { piecemeal } from './piecemeal.ts'
import { flat } from './sql.ts'
import { testDatabase } from './testing.ts'

const db = await testDatabase(['T_Product'])

/**
 * The same field is stored in different ways on purpose: `quantity` is a number, a text with
 * leading zeros, an empty text and the text 'NaN'. Other fields have awkward names, such as one
 * that ends in a space and one called `constructor`. A new record also changes what the filters
 * below find, above all those that expect `everything` or `but(...)`.
 */
const records = {
  bolt: { name: 'Bolt M8 (steel)', quantity: 12, gid: 'g1', used: 1, tags: ['iron', 'small'], up: null },
  nut: {
    name: 'nut',
    quantity: '0012',
    gid: 'g1',
    used: '1',
    tags: [],
    detail: [
      { productId: 'a', n: 1 },
      { productId: 'b', n: '7' },
    ],
  },
  gear: { name: '齿轮', quantity: '', gid: 'g2', used: 0, 'networkIp ': 'home', detail: [{ productId: 'b', n: 3 }] },
  belt: { name: '12', quantity: 'NaN', city: [{ county: [{ countyCode: '110101' }, { countyCode: '110102' }] }] },
  oil: { quantity: 3.5, gid: '', uid: 1, size: { h: 1, w: 2 }, constructor: 'odd', register_date: '1700000000000' },
}
await insert(
  db,
  'T_Product',
  Object.entries(records).map(([_id, fields]) => ({ _id, ...fields })),
)

const everything = Object.keys(records)
/**
 * Suits conditions that also hold for records without the field: the expected result is named by
 * the few records left out.
 */
const but = (...ids: string[]) => everything.filter((id) => !ids.includes(id))

test.each<[string, Record<string, unknown>, string[]]>([
  ['no condition', {}, everything],
  ['a text finds itself', { gid: 'g1' }, ['bolt', 'nut']],
  ['the text "1" does not find the number 1', { used: '1' }, ['nut']],
  ['an empty text', { gid: '' }, ['oil']],
  ['a number finds text with its value', { quantity: 12 }, ['bolt', 'nut']],
  ['a number in a list of wanted values, too', { quantity: { $in: [12, 'NaN'] } }, ['bolt', 'nut', 'belt']],
  ['one value finds a list that has it', { tags: 'iron' }, ['bolt']],
  ['a whole list', { tags: ['iron', 'small'] }, ['bolt']],
  ['a whole object', { size: { w: 2, h: 1 } }, ['oil']],
  ['part of an object does not find the object', { size: { w: 2 } }, []],
  ['null finds null and missing fields', { up: null, size: null }, but('oil')],
  ['by id', { _id: 'nut' }, ['nut']],
  ['by ids', { _id: { $in: ['nut', 'gear', 'nobody'] } }, ['nut', 'gear']],
  ['ids to leave out', { _id: { $nin: ['nut', 'gear'] } }, but('nut', 'gear')],
  ['nothing to leave out', { _id: { $nin: [] } }, everything],
  ['an empty list of wanted values', { _id: { $in: [] } }, []],
  ['records that are not settled', { $open: true }, ['gear', 'belt', 'oil']],
  ['excluding a value keeps records without the field', { used: { $ne: 1 } }, ['gear', 'belt', 'oil']],
  ['a filter that excludes the text "1" still finds the number 1', { gid: { $ne: 1 }, uid: { $ne: '1' } }, everything],
  ['excluding some values keeps records without the field', { gid: { $nin: ['g1', 'g2'] } }, ['belt', 'oil']],
  [
    'a range reads numeric text and passes over the rest',
    { quantity: { $gte: 3.5, $lt: '13' } },
    ['bolt', 'nut', 'oil'],
  ],
  ['a range with an empty bound finds nothing', { quantity: { $gt: '' } }, []],
  ['a range of the creation time', { register_date: { $gt: 1699999999999, $lte: 1700000000000 } }, ['oil']],
  ['a range inside lists', { 'detail.n': { $gt: 6 } }, ['nut']],
  ['a search takes small letters and capitals for the same', { name: { $regex: 'BOLT', $options: '$i' } }, ['bolt']],
  ['a search takes escaped characters as typed', { name: { $regex: 'm8 \\(steel\\)', $options: '$i' } }, ['bolt']],
  ['a search runs no pattern', { name: { $regex: '.*' } }, []],
  ['an empty search', { name: { $regex: '' } }, everything],
  [
    'a search in numbers and lists',
    { $or: [{ quantity: { $regex: '3.5' } }, { tags: { $regex: 'mal' } }] },
    ['bolt', 'oil'],
  ],
  ['a path through lists', { 'detail.productId': 'b' }, ['nut', 'gear']],
  ['a path through lists of lists', { 'city.county.countyCode': '110102' }, ['belt']],
  ['excluding a value in lists keeps records without lists', { 'detail.productId': { $ne: 'b' } }, but('nut', 'gear')],
  ['one element that meets all', { detail: { $elemMatch: { productId: 'b', n: { $lt: 5 } } } }, ['gear']],
  ['a list of texts contains no object that lacks a field', { tags: { $elemMatch: { productId: null } } }, []],
  ['a list in which one text is among the wanted values', { tags: { $elemMatch: { $in: ['small'] } } }, ['bolt']],
  ['either, beside other conditions', { $or: [{ _id: 'bolt' }, { used: 0 }], gid: 'g2' }, ['gear']],
  ['a name that ends in a space', { 'networkIp ': 'home' }, ['gear']],
  ['field names that every JavaScript object has', { constructor: 'odd', toString: { $ne: 1 } }, ['oil']],
  ['characters that no database takes', { name: '\0nut\0' }, ['nut']],
  ['half a character', { name: '\ud83d' }, []],
])('a filter finds its records: %s', async (_, filter, expected) => {
  const found = await find(db, 'T_Product', filter)
  // Both sides are sorted, so this checks which records are found and not their order.
  expect(found.map(({ _id }) => _id).sort()).toEqual([...expected].sort())
  // the server searches piece by piece where one query would take too long: both ways find the same records
  const source = { ...sourceOf(db, 'T_Product'), rows: sql`true` }
  // The result is a condition like that of `where`, but it has to be awaited, and it goes into a
  // query of its own here instead of through `find`.
  const condition = await piecemeal(db, source, filter)
  const pieces = await db.query(sql`select _id from "T_Product" where ${condition} order by _id`)
  expect(pieces.map(({ _id }) => _id)).toEqual([...expected].sort())
})

// In `{ constructor: 1, $ne: 2 }` the one key with `$` makes the whole object a set of operators,
// so `constructor` is looked up as an operator and refused. A condition that is undefined is
// refused as well, since reading it as "no condition" would find every record.
test.each<[Record<string, unknown>]>([
  [{ $where: 'true' }],
  [{ name: { $exec: 1 } }],
  [{ name: { constructor: 1, $ne: 2 } }],
  [{ name: { $in: 'nut' } }],
  [{ $or: { name: 'nut' } }],
  [{ '': 1 }],
  [{ 'a..b': 1 }],
  [{ 'a.$b': 1 }],
  [{ name: undefined }],
])('the filter %j is refused', async (filter) => {
  await expect(find(db, 'T_Product', filter)).rejects.toMatchObject({ status: 400 })
})

test('a request for an unknown table is refused', async () => {
  // The names include a system table of PostgreSQL, a name with a quote that would end a quoted
  // identifier, and a key that a lookup in a plain JavaScript object would find.
  for (const tbname of ['form_keys', 'pg_authid', 'T_Product" --', '__proto__']) {
    await expect(find(db, tbname, {})).rejects.toMatchObject({ status: 400 })
  }
})

test('a search for thousands of ids uses their index, and needs no time limit', () => {
  // Lists of more than 99 values count as slow unless the field has an index and each value is a
  // text of 1 to 100 characters. These ids qualify, with at most 10 characters, while the same
  // list for `name` doesn't, because that field has no index here.
  const ids = Array.from({ length: 5000 }, (_, at) => `goods ${at}`)
  const textOf = (filter: Filter) => flat(where(filter, sourceOf(db, 'T_Product'))).text
  expect(textOf({ _id: { $in: ids } })).not.toContain('in_time')
  expect(textOf({ name: { $in: ids } })).toContain('in_time')
})

test('a user who may not see what is owed does not learn whether it is settled', () => {
  // One hidden field out of `used`, `rest` and `dueAmount` is enough to turn the whole condition
  // into `false`.
  const shows = (field: string) => field !== 'dueAmount'
  expect(flat(where({ $open: true }, { ...sourceOf(db, 'T_Product'), shows })).text).toBe('false')
})

test('a search for part of a name finds the same people with an index as without one', async () => {
  // Both tables get the same records, and only `T_people` has an index of text pieces for `name`.
  // The index merely narrows the choice before the full test, so a difference in the results means
  // that it left out a match.
  await ensureCollections(db, ['T_plain', { name: 'T_people', keys: [], parts: ['name'] }])
  // 张小伟 has both letters of 张伟, but not side by side. The text of 121 letters stands for long
  // texts, which the index always offers as candidates, and the list and the number check values
  // that aren't plain texts.
  const names = [
    'Anna-Lena',
    '张伟',
    '张小伟',
    '13900000012',
    '',
    null,
    1390,
    ['伟', 'na'],
    `${'长'.repeat(120)}伟`,
    '"伟"',
  ]
  const people = names.map((name, n) => ({ _id: `p${n}`, name }))
  for (const tbname of ['T_plain', 'T_people']) await insert(db, tbname, [...people, { _id: 'nobody' }])
  // Searches of one, two and more letters matter, because the index is asked for pieces of at most
  // three letters. An empty search skips the index and finds every record, even the one without a
  // name.
  for (const text of ['', '伟', '张伟', 'NA', 'na-le', '139', '0012', '长'.repeat(110), '"', 'nobody']) {
    const [plain, indexed] = await Promise.all(
      ['T_plain', 'T_people'].map((tbname) => find(db, tbname, { name: { $regex: text, $options: '$i' } })),
    )
    // The searched text stands on both sides only so that a failure shows which search differs.
    expect([text, indexed]).toEqual([text, plain])
  }
  const name = { $regex: '张伟' }
  // An `$or` can use the index only if each branch has a condition on an indexed field. Here both
  // branches search `name`, and the extra `city` in the first must not prevent it.
  for (const filter of [{ name }, { $or: [{ name, city: '' }, { name: { $regex: '张 伟' } }] }]) {
    const asked = where(filter, sourceOf(db, 'T_people'))
    const plan = await db.transaction(async (tx) => {
      // With so few records the planner could prefer to read the whole table. The last argument
      // limits the setting to this transaction, so `explain` has to run in the same one.
      await tx.query(sql`select set_config('enable_seqscan', 'off', true)`)
      return tx.query(sql`explain select _id from "T_people" where ${asked}`)
    })
    expect(JSON.stringify(plan)).toContain('T_people_name_parts')
  }
})
