/*
 * Lets many clients add, change and delete vouchers at random while the database connection is
 * sometimes cut, then recomputes each stock from the stored lines and compares. All clients draw
 * from the same five goods and from `savedVouchers`, which only grows, so they often meet on one
 * record or on a deleted one. Single steps may fail with a known refusal; what counts is that the
 * stored data agree at the end.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { difference, sum } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { find, insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { cutOff, Office, type Form } from './testing.ts'

const CLIENTS = 16
const STEPS = 30
const STOCK = 1000

const kinds = { T_inProduct: 'T_inDetail', T_outProduct: 'T_outDetail' }
type Kind = keyof typeof kinds

const below = (end: number) => Math.floor(Math.random() * end)
const oneTimeIn = (count: number) => !below(count)
const oneOf = <T>(list: T[]): T => list[below(list.length)]!

afterEach(() => void vi.restoreAllMocks())

test('when many users enter deliveries of the same few goods at once, stock and lines agree', async () => {
  const world = await testServer()
  const boss = await world.person('boss')
  const office = new Office(world, boss, await world.foundCompany(boss, '甲公司'))
  const shelf = Array.from({ length: 5 }, (_, at) => ({
    _id: `goods-${at}`,
    gid: office.gid,
    existCount: STOCK,
    unit: '张',
  }))
  await insert(world.db, 'T_Product', shelf)
  const errorLog = vi.spyOn(console, 'error').mockImplementation(() => {})
  const reconnect = cutOff(world.db, { oneIn: 60 })

  const expected = /^(500 服务器出错|410 尚未保存|409 记录已被其他人修改|404 记录不存在)/
  const outcomes: Record<string, number> = {}
  // Turns a refusal into its message, so that a failed step doesn't end the client's run; a
  // message that `expected` doesn't cover fails the test.
  const attempt = async (work: Promise<unknown>) => {
    const outcome = await work.then(
      () => 'done',
      ({ message }) => message,
    )
    if (outcome !== 'done') expect(outcome).toMatch(expected)
    outcomes[outcome] = (outcomes[outcome] ?? 0) + 1
  }

  const savedVouchers: { kind: Kind; _id: string }[] = []
  // Tenths from 0 to 99.9: 573 gives 57.3. Such fractions add up inexactly in floating point,
  // hence `sum` and `difference` below.
  const quantity = () => below(1000) / 10
  const line = (): Doc => ({ productId: { ...oneOf(shelf) }, quantity: quantity(), unit: '张', unitPrice: 1 })
  /** `remark` says how many lines the voucher has. At the end the test compares this number with the stored lines. */
  const save = async (kind: Kind, form: Form) => {
    form.record.remark = form.record.detail.length
    const { id } = await office.save(kind, form, { isLost: oneTimeIn(4) })
    // Sends one form twice at the same time: this must not store a second voucher or double its
    // lines.
    if (oneTimeIn(4)) await Promise.all([office.save(kind, form), office.save(kind, form)])
    // Not reached if a repeated save fails, though the voucher may be stored by then. The final
    // checks therefore read the whole tables, not this list.
    savedVouchers.push({ kind, _id: id })
  }

  const steps = {
    async add() {
      const kind = oneOf(Object.keys(kinds) as Kind[])
      const form = office.new({ supplier_fid: 'somebody', detail: Array.from({ length: 1 + below(4) }, line) })
      await attempt(save(kind, form))
      // The second save also runs if the first has failed, as when a user tries again with the
      // same form.
      if (oneTimeIn(2)) form.record.detail.push(line())
      await attempt(save(kind, form))
    },
    async change() {
      const { kind, _id } = oneOf(savedVouchers)
      const form = await office.open(kind, kinds[kind], 'T_Product', _id)
      if (!form.record._id) return
      const changedLine = oneOf<Doc>(form.record.detail)
      // Overwrites only the fields given, so the line keeps its id: with new goods, the old pieces
      // must go back to the old goods.
      if (changedLine) Object.assign(changedLine, oneTimeIn(2) ? { quantity: quantity() } : line())
      await attempt(save(kind, form))
    },
    async remove() {
      const { kind, _id } = oneOf(savedVouchers)
      await attempt(office.remove(kind, _id))
    },
    async removeSeveral() {
      const { kind } = oneOf(savedVouchers)
      // May repeat an id, or name a voucher of the other kind.
      const $in = [1, 2, 3].map(() => oneOf(savedVouchers)._id)
      await attempt(boss.ask(kind, 'ShanChu', { matchObj: { _id: { $in }, gid: office.gid } }))
    },
  }
  await steps.add()
  // The other steps need a voucher to pick, and a cut connection can make the first attempt fail.
  while (!savedVouchers.length) await steps.add()
  await Promise.all(
    Array.from({ length: CLIENTS }, async () => {
      for (let step = 0; step < STEPS; step++) await oneOf(Object.values(steps))()
    }),
  )
  reconnect()
  const errors = errorLog.mock.calls.map((call) => String(call.at(-1)).split('\n')[0])
  // Equal sets mean that at least one cut happened and that the server logged no other kind of
  // error.
  expect(new Set(errors)).toEqual(new Set(['Error: cut off']))
  expect(outcomes.done).toBeGreaterThan(CLIENTS * 5)

  const levels = new Map(shelf.map(({ _id, existCount }) => [_id, existCount]))
  const namedGoods = new Set<string>()
  for (const [kind, lineTable] of Object.entries(kinds)) {
    const [records, lines] = [await find(world.db, kind, {}), await find(world.db, lineTable, {})]
    const numbers = records.map((record) => record.inNumber ?? record.outNumber)
    expect(new Set(numbers).size).toBe(records.length)
    const counts = Object.fromEntries(records.map(({ _id }) => [_id, lines.filter(({ sid }) => sid === _id).length]))
    expect(counts).toEqual(Object.fromEntries(records.map(({ _id, remark }) => [_id, remark])))
    // Lines whose voucher is gone appear in no count, so they would make this sum too small.
    expect(sum(...Object.values(counts))).toBe(lines.length)
    for (const { productId, quantity, oldQuantity } of lines) {
      expect(oldQuantity).toBe(quantity)
      // Replays the lines from the opening stock: 1000, with 57.3 received and 20 delivered, must
      // give 1037.3.
      const move = kind === 'T_inProduct' ? sum : difference
      levels.set(productId, move(levels.get(productId), oldQuantity))
      namedGoods.add(productId)
    }
  }
  const storedGoods = await find(world.db, 'T_Product', {})
  expect(Object.fromEntries(storedGoods.map(({ _id, existCount }) => [_id, existCount]))).toEqual(
    Object.fromEntries(levels),
  )
  // Goods are marked as used exactly if a remaining line names them, so deleting the last such
  // line must take the mark away.
  expect(
    storedGoods
      .filter(({ used }) => used === 1)
      .map(({ _id }) => _id)
      .sort(),
  ).toEqual([...namedGoods].sort())
})
