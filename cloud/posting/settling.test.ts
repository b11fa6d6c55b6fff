/** Many people settle, change and delete the same few deliveries at once; on a PostgreSQL server they really do. */
import { expect, test } from 'vitest'
import { sum } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { find } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { Office } from './testing.ts'

const [CLIENTS, STEPS, DELIVERIES] = [12, 30, 12]
const [SOLD, RECEIPTS] = ['T_outProduct', 'T_inMoney']
const below = (end: number) => Math.floor(Math.random() * end)
const oneOf = <T>(list: T[]): T => list[below(list.length)]!

/** What an overtaken user may hear. */
const expected = /已改为|已经被|已被删除|已被其他人修改/

test('whoever is first settles a delivery, and for what it is worth', async () => {
  const world = await testServer()
  const boss = await world.person('boss')
  const office = new Office(world, boss, await world.found(boss, '甲公司'))
  const stored = (tbname: string) => find(world.db, tbname, { gid: office.gid })
  const partner = { supplier: '新桥书局', supplier_fid: 'partner' }
  for (let dueAmount = 1; dueAmount <= DELIVERIES; dueAmount++)
    await office.save(SOLD, office.new({ ...partner, dueAmount, detail: [] }))

  let done = 0
  const attempt = (work: Promise<unknown>) =>
    work.then(
      () => done++,
      ({ message }) => expect(message).toMatch(expected),
    )
  const settle = async () => {
    const items = [...new Set([1, 2, 3].map(() => oneOf(seen)))].filter(({ used }) => used !== 1)
    const detail = items.map((item) => {
      const { dueAmount: amount } = item
      return { productId: { ...item }, quantity: '1', unit: '笔', unitPrice: amount, amount }
    })
    const amount = sum(...detail.map((line) => line.amount))
    await attempt(office.save(RECEIPTS, office.new({ ...partner, amount, dueAmount: amount, detail })))
  }
  let seen = await stored(SOLD)
  const steps = [
    settle,
    settle,
    () => attempt(office.save(SOLD, office.new({ ...oneOf(seen), dueAmount: 1 + below(100), detail: [] }))),
    async () => {
      const receipt = oneOf(await stored(RECEIPTS))
      if (receipt) await attempt(office.remove(RECEIPTS, receipt._id))
    },
    // a form that never got the lines
    async () => {
      const receipt = oneOf(await stored(RECEIPTS))
      if (receipt) await attempt(office.save(RECEIPTS, office.new({ ...receipt, amount: 0, dueAmount: 0, detail: [] })))
    },
    async () => void (seen = await stored(SOLD)),
  ]
  const client = async () => {
    for (let step = 0; step < STEPS; step++) await oneOf<() => unknown>(steps)()
  }
  await Promise.all(Array.from({ length: CLIENTS }, client))
  expect(done).toBeGreaterThan(CLIENTS)

  const lines = await stored('T_inMoneyDetail')
  for (const { _id, used = 0, existCount = 0, dueAmount } of await stored(SOLD)) {
    const settled = lines.filter(({ productId }) => productId === _id).map((line: Doc) => line.amount)
    expect([used, existCount, settled]).toEqual(settled.length ? [1, 1, [dueAmount]] : [0, 0, []])
  }
  const sums = (await stored(RECEIPTS)).map(({ _id, dueAmount }) => [_id, dueAmount])
  expect(sums).toEqual(sums.map(([_id]) => [_id, sum(...lines.filter(({ sid }) => sid === _id).map((l) => l.amount))]))
})
