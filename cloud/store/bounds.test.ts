/*
 * Checks that `read` returns long answers while they fit, and refuses with status 413 what is too
 * long, too widely joined or too slow. One table, filled before the tests, serves the queries that
 * `ask` sends. Tests that add records to it select them with `matchObj`, and the slow query gets a
 * database of its own.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import type { Datar, Lookup } from '#model/request.ts'
import { insert, read, type Database } from './index.ts'
import { testDatabase } from './testing.ts'

let db: Database

// A thousand logs of 10,000 characters make about 10 million, below the limit of 16 million. All
// share one `gid`, so `joinAll` gives each record all thousand.
beforeAll(async () => {
  db = await testDatabase(['T_friend'])
  const friends = Array.from({ length: 1000 }, (_, at) => ({
    gid: 'one',
    at,
    log: 'x'.repeat(10_000),
    list: [1, 2, 3],
  }))
  await insert(db, 'T_friend', friends)
})

const ask = (request: Partial<Datar>, of = db) =>
  read(of, { tbname: 'T_friend', M_action: 'ChaXun', ...request }, async () => ({ rows: {} }))
const joinAll: Lookup = { from: 'T_friend', localField: 'gid', foreignField: 'gid', as: 'all' }
const joinNone: Lookup = { from: 'T_friend', localField: 'none', foreignField: 'gid', as: 'none' }
const few = { page: 1, pageSize: 5 }

test('an answer may hold a thousand long records', async () => {
  expect((await ask({ M_action: 'ChaXunSum' })).data).toHaveLength(1000)
  // The five records refer to about 50 million joined characters, but the projection leaves one
  // sum in each.
  expect((await ask({ ...few, lookupObj: joinAll, projectObj: { n: { $sum: '$all.at' } } })).data).toHaveLength(5)
})

// Small requests can ask for much: ten records joined to 10 million characters each make 100
// million, and nine fivefold steps turn 3 numbers into 3 × 5^9 = 5,859,375 per record.
test.each<[string, Partial<Datar>]>([
  ['a table that is joined to each of ten records', { pageSize: 10, lookupObj: joinAll }],
  ['a text that is copied many times into each record', { projectObj: { x: Array(15).fill('$log') } }],
  [
    'a list that each step makes five times as long',
    {
      lookArr: Array(9).fill(joinNone),
      proArr: Array(9).fill({ list: ['$list', '$list', '$list', '$list', '$list'] }),
    },
  ],
  [
    'a group of many copies of a long text',
    { M_action: 'ChaXunFLSUM', pushObj: { x: { $push: Array(40).fill('$log') } } },
  ],
])('an answer is refused as too long: %s', async (_, request) => {
  await expect(ask(request)).rejects.toMatchObject({ status: 413 })
})

// The lists hold 15 × 19,000 = 285,000 references. No `gid` matches them, so it isn't the length
// of joined records that causes the refusal.
test('records that refer to hundreds of thousands of others are not joined to them', async () => {
  const records = Array.from({ length: 15 }, (_, at) => ({ gid: 'lists', others: Array(19_000).fill(at) }))
  await insert(db, 'T_friend', records)
  const joined = ask({ matchObj: { gid: 'lists' }, lookupObj: { ...joinNone, localField: 'others' } })
  await expect(joined).rejects.toMatchObject({ status: 413 })
})

test('the embedded database breaks off a slow query, such as one that sorts by a list of 100,000 items', async () => {
  // a PostgreSQL server lets slow queries run longer
  if (db.concurrency > 1) return
  vi.stubEnv('QUERY_PATIENCE', '1')
  const impatient = await testDatabase(['T_friend'])
  const long = Array.from({ length: 100_000 }, () => ({ n: [{ m: 1 }] }))
  await insert(impatient, 'T_friend', [{ long }])
  await expect(ask({ sortText: 'long.n.m' }, impatient)).rejects.toMatchObject({ status: 413 })
})

test('a user gets short fields of joined records, even if the whole records are too long to send', async () => {
  // Twenty logs of a million characters exceed the 16 million of an answer, so only the projection
  // makes this one short enough.
  const lines = Array.from({ length: 20 }, (_, at) => ({ sid: 'order', at, log: 'x'.repeat(1_000_000) }))
  await insert(db, 'T_friend', [{ _id: 'order' }, ...lines])
  const lookupObj: Lookup = { from: 'T_friend', localField: '_id', foreignField: 'sid', as: 'lines' }
  const { data } = await ask({ matchObj: { _id: 'order' }, lookupObj, projectObj: { 'lines.at': 1 } })
  expect(data).toEqual([{ _id: 'order', lines: lines.map(({ at }) => ({ at })) }])
})
