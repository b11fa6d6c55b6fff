/*
 * Kills a running server with SIGKILL while several clients write to it, and then compares what is
 * stored with what they were told. In both tests the clients loop without end and raise a counter,
 * killWhenAbove waits for that counter, and the kill ends the loops with an error. Both tests
 * share the server opened in beforeAll.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { difference, sum } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { readSettings } from '#cloud/settings.ts'
import { sessionOf } from '../scripts/demo/session.ts'
import { signInTo, gid } from './office.ts'
import { openServer } from './server.ts'
import type { Server } from './server.ts'

let server: Server
beforeAll(async () => void (server = await openServer()))
afterAll(() => server.close())

/** Kills the server once `done` returns more than `count`. If the server refuses a user before that, the test fails. */
async function killWhenAbove(count: number, done: () => number, users: Promise<never>[]) {
  const kill = async () => {
    await expect.poll(done).toBeGreaterThan(count)
    await server.restart('SIGKILL')
  }
  // The rejections are expected before the kill happens, so none goes unhandled, and a user who
  // fails with another message fails the test.
  await Promise.all([kill(), ...users.map((work) => expect(work).rejects.toThrow('No server answers'))])
}

test('a killed server comes back with every write that it has confirmed', async () => {
  const { administrator } = readSettings()
  const { store, token, user } = await signInTo(server.address, administrator)
  const confirmed: string[] = []
  const writer = async (name: string): Promise<never> => {
    // An id is pushed only after store resolves, so a write still under way at the kill does not
    // count as confirmed.
    for (let n = 0; ; n++) confirmed.push(await store('T_address', { content: `${name} ${n}` }))
  }
  await killWhenAbove(100, () => confirmed.length, ['甲', '乙', '丙', '丁'].map(writer))

  // sign-ins survive, too
  const { ask } = sessionOf(server.address, token, user)
  const { data } = await ask({ tbname: 'T_address', M_action: 'ChaXunSum', matchObj: {}, projectObj: { content: 1 } })
  const kept = new Set(data!.map(({ _id }) => _id))
  // Only one direction is checked: a stored record whose confirmation got lost is allowed.
  expect(confirmed.filter((id) => !kept.has(id))).toEqual([])
})

test('after each kill a debt is reduced by exactly the payments that are stored', async () => {
  const boss = await signInTo(server.address, readSettings().administrator)
  const partner = { supplier: '云朵烘焙', supplier_fid: 'partner' }
  const save = (tbname: string, record: Doc) => boss.save(tbname, { ...partner, ...record })
  const dueAmount = 10_000
  for (const names of ['衣柜', '书桌', '餐椅']) await save('T_outProduct', { names, dueAmount, detail: [] })
  let paid = 0
  /** Enters payments until the server is killed. If two cashiers pay the same debt at once, the server refuses one. */
  const cashier = async (): Promise<never> => {
    for (;;) {
      for (const item of await boss.find('T_outProduct', { gid, supplier_fid: 'partner' })) {
        // Amounts run from 1 to 7 and start again: after 6 payments the amount is 7, after 7 it is
        // 1.
        const amount = 1 + (paid % 7)
        const detail = [{ productId: item, quantity: '1', unit: '笔', unitPrice: amount, amount }]
        await save('T_inMoney', { names: item.names, detail }).then(
          () => paid++,
          (error) => {
            if (!error.message.includes('已改为')) throw error
          },
        )
      }
    }
  }
  for (let kills = 0; kills < 3; kills++) {
    // The limit starts from the payments made so far, since paid keeps growing over the three
    // rounds.
    await killWhenAbove(paid + 20, () => paid, [1, 2, 3, 4].map(cashier))
    const lines = await boss.ask({ tbname: 'T_inMoneyDetail', M_action: 'ChaXunSum', matchObj: { gid } })
    const debts = await boss.find('T_outProduct', { gid, supplier_fid: 'partner' })
    // The debt is compared with the stored lines and not with paid, which misses a payment that
    // was stored but whose reply got lost. Stored lines of 1, 2 and 3 require existCount 3 and
    // rest 9994.
    for (const { _id, rest, existCount: payments } of debts) {
      const own = lines.data!.filter(({ productId }) => productId === _id)
      expect([payments, rest]).toEqual([own.length, difference(dueAmount, sum(...own.map(({ amount }) => amount)))])
    }
  }
})
