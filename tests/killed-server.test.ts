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

test('a killed server comes back with every write that it has confirmed', async () => {
  const { administrator } = readSettings()
  const { store, token, user } = await signInTo(server.address, administrator)
  const confirmed: string[] = []
  const writer = async (name: string) => {
    for (let n = 0; ; n++) confirmed.push(await store('T_address', { content: `${name} ${n}` }))
  }
  const writers = ['甲', '乙', '丙', '丁'].map((name) => writer(name).catch(() => {}))
  await expect.poll(() => confirmed.length).toBeGreaterThan(100)
  await server.restart('SIGKILL')
  await Promise.all(writers)

  // sign-ins survive, too
  const { ask } = sessionOf(server.address, token, user)
  const { data } = await ask({ tbname: 'T_address', M_action: 'ChaXunSum', matchObj: {}, projectObj: { content: 1 } })
  const kept = new Set(data!.map(({ _id }) => _id))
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
  const cashier = async () => {
    for (;;) {
      for (const item of await boss.find('T_outProduct', { gid, supplier_fid: 'partner' })) {
        const amount = 1 + (paid % 7)
        const detail = [{ productId: item, quantity: '1', unit: '笔', unitPrice: amount, amount }]
        await save('T_inMoney', { names: item.names, detail }).then(
          () => paid++,
          ({ message }) => expect(message).toContain('已改为'),
        )
      }
    }
  }
  for (let kills = 0; kills < 3; kills++) {
    const before = paid
    const cashiers = [1, 2, 3, 4].map(() => cashier().catch(() => {}))
    await expect.poll(() => paid).toBeGreaterThan(before + 20)
    await server.restart('SIGKILL')
    await Promise.all(cashiers)
    const lines = await boss.ask({ tbname: 'T_inMoneyDetail', M_action: 'ChaXunSum', matchObj: { gid } })
    for (const { _id, rest, existCount } of await boss.find('T_outProduct', { gid, supplier_fid: 'partner' })) {
      const own = lines.data!.filter(({ productId }) => productId === _id)
      expect([existCount, rest]).toEqual([own.length, difference(dueAmount, sum(...own.map(({ amount }) => amount)))])
    }
  }
})
