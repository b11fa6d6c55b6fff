/*
 * Sends writes that are too large, or that the sender has no right to make, and checks which
 * refusal comes back. What counts is the order of the checks: first the sign-in, then the right,
 * then the size, so that a refused user costs little and learns nothing more. One company serves
 * all tests, with its founder as the user who may write and a clerk who was given no rights.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { lateSaveKeys, CORRECTS_KEY, type Datar } from '#model/request.ts'
import type { Person, World } from '#cloud/posting/testing.ts'
import { testServer } from '#cloud/testing.ts'

let world: World, boss: Person, clerk: Person, gid: string
beforeAll(async () => {
  world = await testServer()
  ;[boss, clerk] = [await world.person('boss'), await world.person('clerk')]
  gid = await world.foundCompany(boss, '甲公司')
  await world.employ(boss, gid, clerk)
})

/**
 * One record more than a request may add, so this is the shortest list that is refused for its
 * length.
 */
const many = () => Array.from({ length: 20_001 }, () => ({ gid, sid: 'a' }))

test.each(['T_outDetail', 'T_Product', 'T_attData', 'T_staff', 'T_stock'])(
  'only a user who has the right to add to %s learns that his list is too long',
  async (tbname) => {
    const add = ({ ask }: Person) => ask(tbname, 'TianJia', { contentObj: many() })
    // Both send the same list; the clerk fails at the right, before the length is looked at.
    await expect(add(clerk)).rejects.toThrow('403')
    await expect(add(boss)).rejects.toThrow('413 一次最多添加20000条记录')
  },
)

test('a visitor’s request that needs a sign-in is refused before it costs a look into the database', async () => {
  // The spies only count: calls still reach the database.
  const databaseCalls = [vi.spyOn(world.db, 'query'), vi.spyOn(world.db, 'transaction')]
  for (const M_action of ['TianJia', 'XiuGai', 'ShanChu', 'MoRen'] satisfies Datar['M_action'][])
    await expect(
      world.visitor('T_outDetail', M_action, { matchObj: { gid }, contentObj: { gid, sid: 'a', amount: 1 } }),
    ).rejects.toThrow('401')
  for (const name of ['setSave', 'getUses', 'nextNumber', 'getPredict', 'sendChat', 'receiveChat', 'ticket'])
    expect(await world.post(name, { tbname: 'T_outProduct', gid, field: 'outNumber', record: {} })).toMatchObject({
      status: 401,
    })
  // Neither a query nor a transaction was started for any of the requests above.
  expect(databaseCalls.map(({ mock }) => mock.calls.length)).toEqual([0, 0])
  // The other tests use the same database object and should get it without the spies.
  vi.restoreAllMocks()
})

// The limit depends on the column: a name is refused at 20,001 characters, a quantity already at
// 51.
test.each([
  ['T_Product', { name: '长'.repeat(20_001) }],
  ['T_outDetail', { quantity: '1'.repeat(51) }],
])('a text that is too long for a column of %s is refused', async (tbname, record) => {
  await expect(boss.ask(tbname, 'TianJia', { contentObj: { gid, ...record } })).rejects.toThrow('内容过长')
})

test.each([
  ['a position with 21 shifts', 'T_position', { attendance_fids: Array(21).fill('day') }],
  ['a link to 501 sums', 'T_share', { tbname: 'T_Product', dataIds: ['a'], rows: Array(501).fill({ _id: 'a' }) }],
])('%s is refused', async (_, tbname, record) => {
  await expect(boss.ask(tbname, 'TianJia', { contentObj: { gid, ...record } })).rejects.toThrow('413')
})

test('if a form sends the keys of a million earlier saves, the server reads only the last hundred', () => {
  const keys = Array.from({ length: 1_000_000 }, (_, at) => `key ${at}`)
  // The end of the list is kept, here 'key 999900' to 'key 999999', so the latest saves can still
  // be corrected.
  expect(lateSaveKeys({ [CORRECTS_KEY]: keys })).toEqual(keys.slice(-100))
})
