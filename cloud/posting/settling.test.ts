/** Many users settle, change and delete the same few deliveries at once, while connections break. */
import { afterEach, expect, test, vi } from 'vitest'
import { difference, sum } from '#model/amount.ts'
import { isOpen, leftOf, type Due } from '#model/open-records.ts'
import type { Doc } from '#model/request.ts'
import { find, insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { cutOff, Office } from './testing.ts'

const [CLIENTS, STEPS, ITEMS] = [12, 30, 12]
const below = (end: number) => Math.floor(Math.random() * end)
/**
 * An empty list yields undefined despite the return type, so steps that draw from stored vouchers
 * or loaded lines check the result first.
 */
const oneOf = <T>(list: T[]): T => list[below(list.length)]!

/** Refusals for users whom colleagues have overtaken, or whose connection broke. */
const expectedRefusals = /已改为|未结的只有|已经被|已被删除|已被其他人修改|服务器出错|尚未保存|记录不存在/

interface Matter {
  /** The table with the debts or pieces, and the field with what is due. */
  items: string
  due: Due
  vouchers: string
  /**
   * Receipts and payments name the same line table. Their lines can't mix, because each case
   * builds its own server and company.
   */
  lineTable: string
  /** Whether settling a record raises its `existCount`, or lowers it. */
  sign: 1 | -1
}
const matters: Record<string, Matter> = {
  receipts: {
    items: 'T_outProduct',
    due: 'dueAmount',
    vouchers: 'T_inMoney',
    lineTable: 'T_inMoneyDetail',
    sign: 1,
  },
  payments: {
    items: 'T_inProduct',
    due: 'dueAmount',
    vouchers: 'T_outMoney',
    lineTable: 'T_inMoneyDetail',
    sign: -1,
  },
  'piece work': {
    items: 'T_outDetail',
    due: 'quantity',
    vouchers: 'T_work',
    lineTable: 'T_workDetail',
    sign: 1,
  },
}

// Restores `console.error` even when a case fails halfway.
afterEach(() => void vi.restoreAllMocks())

test.each(Object.entries(matters))('many users enter %s at once, and what stays open is right', async (_, matter) => {
  const { items, due, vouchers, lineTable, sign } = matter
  const isWork = due === 'quantity'
  const world = await testServer()
  const boss = await world.person('boss')
  const office = new Office(world, boss, await world.foundCompany(boss, '甲公司'))
  const storedIn = (tbname: string) => find(world.db, tbname, { gid: office.gid })
  const partner = { supplier: '新桥书局', supplier_fid: 'partner' }
  const paper = { _id: 'paper', name: '纸', gid: office.gid }
  await insert(world.db, 'T_Product', [paper])
  const sold = (quantity: number) => ({ productId: paper, quantity, unit: '张', unitPrice: 1, amount: quantity })
  const [owner, detail] = isWork
    ? ['T_outProduct', Array.from({ length: ITEMS }, (_, at) => sold(at + 1))]
    : [items, []]
  // Piece work starts from one delivery with lines of 1 to 12 pieces, the other cases from twelve
  // debts of 10 to 120.
  for (let at = 1; at <= (isWork ? 1 : ITEMS); at++)
    await office.save(owner, office.new({ ...partner, dueAmount: 10 * at, detail }))

  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Must follow the setup: those saves are awaited without `attempt`, so one refusal there would
  // fail the test.
  const reconnect = cutOff(world.db, { oneIn: 100 })
  let doneCount = 0
  // A refusal with an unexpected message makes the `expect` throw, which rejects the step and ends
  // the test.
  const attempt = (work: Promise<unknown>) =>
    work.then(
      () => doneCount++,
      ({ message }) => expect(message).toMatch(expectedRefusals),
    )
  // With 10 left, half of the calls give 10 and the others 1 to 10. With 0 left the result may
  // still be 1, so a form can ask for too much.
  const allOrPart = (most: number) => (below(2) ? most : 1 + below(most))
  const line = (item: Doc) => {
    const count = allOrPart(Number(leftOf(item, due)))
    // The amount equals the count either way: 5 becomes 5 pieces at 1, or 1 item at 5. The
    // quantity matters later, since `existCount` is checked against it.
    const figures = isWork ? { quantity: count, unitPrice: 1 } : { quantity: '1', unitPrice: count }
    return { productId: { ...item }, unit: '笔', ...figures, amount: count }
  }
  const settle = async () => {
    // The set drops repeated draws, so a form never names one record twice.
    const chosen = [...new Set([1, 2, 3].map(() => oneOf(seenItems)))].filter(isOpen)
    if (!chosen.length) return
    await attempt(office.save(vouchers, office.new({ ...partner, detail: chosen.map(line) })))
  }
  // All clients share this list, and only the last step renews it. Forms are therefore often
  // filled from outdated records, which the server has to refuse or reckon anew.
  let seenItems = await storedIn(items)
  const steps = [
    settle,
    settle,
    settle,
    async () => {
      const voucher = oneOf(await storedIn(vouchers))
      if (!voucher) return
      const form = await office.open(vouchers, lineTable, items, voucher._id)
      const changed = oneOf<Doc>(form.record.detail ?? [])
      if (!changed?.productId?._id) return
      const booked = isWork ? changed.quantity : changed.amount
      // The line's own share is free again when it is changed: with 30 booked and 20 still open,
      // it may take up to 50.
      const count = allOrPart(sum(booked, changed.productId.rest))
      Object.assign(changed, isWork ? { quantity: count } : { unitPrice: count }, { amount: count })
      await attempt(office.save(vouchers, form))
    },
    async () => {
      if (!isWork) {
        const changed = { ...oneOf(seenItems), dueAmount: 1 + below(100), detail: [] }
        return attempt(office.save(items, office.new(changed)))
      }
      // All pieces come from the single delivery, so the first one's `sid` leads to the right
      // form.
      const form = await office.open(owner, items, 'T_Product', seenItems[0]!.sid)
      oneOf<Doc>(form.record.detail).quantity = 1 + below(100)
      await attempt(office.save(owner, form))
    },
    async () => {
      const voucher = oneOf(await storedIn(vouchers))
      if (voucher) await attempt(office.remove(vouchers, voucher._id))
    },
    // the user saves a form that has not loaded its lines
    async () => {
      const voucher = oneOf(await storedIn(vouchers))
      // The zero sums are wrong on purpose: the voucher must keep the total of its stored lines,
      // which the last check compares.
      if (voucher) await attempt(office.save(vouchers, office.new({ ...voucher, amount: 0, dueAmount: 0, detail: [] })))
    },
    async () => void (seenItems = await storedIn(items)),
  ]
  const client = async () => {
    for (let step = 0; step < STEPS; step++) await oneOf<() => unknown>(steps)()
  }
  // Steps of one client run in turn, while the twelve clients overlap.
  await Promise.all(Array.from({ length: CLIENTS }, client))
  reconnect()
  // Without this, a run in which nearly every save was refused would pass.
  expect(doneCount).toBeGreaterThan(CLIENTS)

  const lines = await storedIn(lineTable)
  for (const item of await storedIn(items)) {
    const { used = 0, existCount = 0, rest } = item
    const itsLines = lines.filter(({ productId }) => productId === item._id)
    const booked = sum(...itsLines.map((one) => (isWork ? one.quantity : one.amount)))
    const counts = sum(...itsLines.map(({ quantity }) => quantity))
    const left = difference(item[due], booked)
    // A user can lower the number of pieces below the number already paid. A debt can't change once it is partly paid.
    if (!isWork) expect(left).toBeGreaterThanOrEqual(0)
    // If 5 pieces are paid and the delivery is lowered to 3, `left` is -2 but the stored rest must
    // be 0. A record without lines must be back at its unused state, with no rest at all.
    expect([used, existCount, rest ?? null]).toEqual(
      itsLines.length ? [1, sign * counts, Math.max(left, 0)] : [0, 0, null],
    )
  }
  const sums = (await storedIn(vouchers)).map(({ _id, dueAmount }) => [_id, dueAmount])
  expect(sums).toEqual(sums.map(([_id]) => [_id, sum(...lines.filter(({ sid }) => sid === _id).map((l) => l.amount))]))
})
