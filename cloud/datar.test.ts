/*
 * Checks which status the server gives to malformed, oversized and merely unusual requests. One
 * test server and the token of one signed-in user are made first and shared by all tests here. The
 * table of cases sends its requests with that token, while the last test sends none. That last
 * test opens a real port and closes the shared server at its end, so a new test belongs before it.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Datar } from '#model/request.ts'
import { testServer } from './testing.ts'

let world: Awaited<ReturnType<typeof testServer>>
let token: string
beforeAll(async () => {
  world = await testServer()
  token = (await world.person('somebody')).token
})

const many = <T>(count: number, make: (at: number) => T) => Array.from({ length: count }, (_, at) => make(at))
/**
 * Puts as many lists around the number 1 as there are levels: nested(2) is [[1]].
 */
const nested = (levels: number): unknown => (levels ? [nested(levels - 1)] : 1)
const grouped = (outputs: object): Partial<Datar> => ({
  M_action: 'ChaXunFLSUM',
  pushObj: { _id: '$name', ...outputs },
})

// Empty values such as null and '' are dropped before the shapes are checked, so they pass. The
// filter may have 300,000 characters as JSON, and the other fields except contentObj 50,000
// together. Conditions are counted by the keys of objects: 9000 alternatives in $or make 9001, far
// above 600, while 9000 ids in one $nin make only 2, because the items of a list are not keys.
test.each<[string, object, number]>([
  ['a text in place of a join', { lookupObj: 'T_config' }, 400],
  ['a text in place of a list of joins', { lookArr: 'T_config' }, 400],
  ['joins without a table', { lookArr: [null] }, 400],
  ['a list in place of a filter', { matchObj: ['x'] }, 400],
  ['an object to sort by', { sortText: { name: 1 } }, 400],
  [
    'an empty filter, join and sorting',
    { matchObj: null, projectObj: '', lookupObj: {}, lookArr: [], sortText: '' },
    200,
  ],
  ['half a character in a path', { matchObj: { 'a.\ud800': 1 } }, 400],
  ['a place far behind the end of a list', grouped({ x: { $first: { $arrayElemAt: ['$content', 3e9] } } }), 400],
  ['a sum of nothing', grouped({ x: { $sum: { $add: [] } } }), 400],
  ['more sums than fit', grouped(Object.fromEntries(many(50, (at) => [`x${at}`, { $sum: 1 }]))), 400],
  ['a value deeper than any record', { matchObj: { name: nested(200) } }, 400],
  ['endless conditions', { matchObj: { $or: many(9000, (at) => ({ name: `${at}` })) } }, 400],
  ['an endless filter', { matchObj: { name: 'x'.repeat(400_000) } }, 413],
  ['an endless projection', { projectObj: { x: 'x'.repeat(60_000) } }, 413],
  ['thousands of ids', { matchObj: { _id: { $nin: many(9000, (at) => `id-${at}`) } } }, 200],
  ['more values than any list of goods has', { contentObj: many(1_100_000, () => 0) }, 413],
  ['an object in place of a table’s name', { tbname: { toString: 1 } }, 400],
  ['a NUL character in a field named toString', { matchObj: { name: { x: [{ toString: '\0' }] } } }, 400],
])('a malformed or oversized request is refused, and an unusual one is answered: %s', async (_, request, status) => {
  const reply = await world.post('ZSGC', { tbname: 'T_config', M_action: 'ChaXun', ...request }, token)
  expect(reply.status).toBe(status)
})

test('a stranger may send a short request, but has to sign in for a long one, even if its length is not announced', async () => {
  const address = await world.server.listen({ port: 0, host: '127.0.0.1' })
  const say = async (name: string, more: number, hasLength: boolean) => {
    const text = JSON.stringify({ tbname: 'T_config', M_action: 'ChaXun', more: 'x'.repeat(more) })
    const body = hasLength ? text : new Blob([text]).stream()
    const headers = { 'content-type': 'application/json' }
    // A stream has no known length, so fetch announces none, and it takes a stream as body only
    // with duplex set to half.
    const request = { method: 'POST', headers, body, duplex: 'half' }
    return (await fetch(`${address}/fn/${name}`, request as RequestInit)).status
  }
  for (const name of ['ZSGC', 'user-center', 'post_duanxin'])
    for (const hasLength of [true, false]) expect(await say(name, 1_000_000, hasLength)).toBe(401)
  // A missing length alone is no reason to refuse a stranger.
  expect(await say('ZSGC', 0, false)).toBe(200)
  await world.server.close()
})
