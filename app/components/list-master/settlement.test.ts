/*
 * Runs settlementOf and batchListYes1 against a small server kept in module variables. A test
 * fills books with open items, showing builds a list with the totals the user sees, and settle
 * runs the whole flow. Requests are answered from books, and the mocked setSave removes the
 * settled items from it, so a later round finds just what is left. Dialogs are recorded instead of
 * shown, and the tests compare their exact texts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { sum } from '#model/amount.ts'
import { chinaTime } from '#model/clock.ts'
import type { Doc, ZuvEvt } from '#model/request.ts'
import receipts from '#app/pages/tabbar/tabbar-5/group/finance/inMoney/data.ts'
import receiptLines from '#app/pages/tabbar/tabbar-5/group/finance/inMoney/detail/data.ts'
import { testList } from './testing.ts'

/**
 * The factories of vi.mock are moved above ordinary constants, so whatever they use has to come
 * from vi.hoisted.
 */
const dialogs = vi.hoisted(() => ({ toasts: [] as string[], questions: [] as string[], timesToGoOn: 0 }))
vi.mock('#app/kit/dialogs.ts', () => ({
  toast: (text: string) => void dialogs.toasts.push(text),
  // Progress texts land among the toasts, so one array shows the order of both. The work itself is
  // handed back, so a rejection of setSave still reaches storeSettlement.
  waitFor: (work: unknown, text: string) => (text !== '请稍候' && dialogs.toasts.push(text), work),
  modal: async ({ content, confirmText }: { content: string; confirmText?: string }) => {
    dialogs.questions.push(content)
    // The first question and the closing message are confirmed. An offer to go on is confirmed
    // only timesToGoOn times: with 0, the settlement ends after one round.
    return confirmText !== '继续标记' || dialogs.timesToGoOn-- > 0
  },
}))
/** The open items on the server. */
let books: Doc[] = []
/** The records of money that customers have paid, the newest first. */
let paid: Doc[] = []
/** The lines of these records that settle debts. */
let settlingLines: Doc[] = []
/**
 * Only a placeholder, because books does not exist yet when hoisted code runs. The mocks look up
 * answer.to at each call, so they use the function assigned further down.
 */
const answer = vi.hoisted(() => ({ to: (_datar: ZuvEvt['datar']): Doc[] => [] }))
vi.mock('#app/common/request/request.ts', async (original) => ({
  ...(await original<object>()),
  zuvData: async ({ datar }: ZuvEvt) => answer.to(datar),
  rowsOf: async (datar: ZuvEvt['datar']) => answer.to(datar),
}))
const setSave = vi.hoisted(() => vi.fn())
vi.mock('#app/common/record/setSave.ts', () => ({ setSave }))
const { batchListYes1, settlementOf } = await import('./settlement.ts')

/**
 * The _id is made from the amount, so items with equal amounts need an _id of their own in `more`,
 * which overrides the other fields.
 */
const item = (dueAmount: number, day: number, more: Doc = {}) => ({
  _id: `i${dueAmount}`,
  supplier: '小山茶铺',
  supplier_fid: 'c1',
  dueAmount,
  register_date: chinaTime(2026, 3, day),
  ...more,
})
/**
 * Ids count the position, as 甲0 and 甲1, so equal amounts within one call stay separate items.
 */
const of = (supplier: string, ...amounts: number[]) =>
  amounts.map((due, at) => item(due, 1, { _id: `${supplier}${at}`, supplier, supplier_fid: supplier }))

// Receipts and their lines are returned whatever the filter says; any other table is answered from
// books, narrowed by supplier_fid and names if these are given.
answer.to = ({ tbname, M_action, matchObj, pageSize }) => {
  if (tbname === receipts.tbname) return paid
  if (tbname === receiptLines.tbname) return settlingLines
  const { supplier_fid, names = undefined } = matchObj as Doc
  const isOf = (supplier: unknown) => (one: Doc) => !supplier || one.supplier_fid === supplier
  const found = books.filter(isOf(supplier_fid)).filter((one) => !names || one.names === names)
  // Without a pageSize, slice returns all rows that were found.
  if (M_action !== 'ChaXunFLSUM') return found.slice(0, pageSize)
  // A partner without open items gets no total at all, not one of 0.
  const suppliers = [...new Set(found.map((one) => one.supplier_fid))]
  return suppliers.map((one) => totalOf(one, ...found.filter(isOf(one)).map(({ dueAmount }) => dueAmount)))
}
/**
 * p_ids is the number of items: totalOf('甲', 11, 12) has a dueAmount of 23 and a p_ids of 2.
 */
const totalOf = (supplier: string, ...amounts: number[]) => ({
  _id: supplier,
  supplier,
  dueAmount: sum(...amounts),
  p_ids: amounts.length,
})
const list = () => testList(receipts, { detail: receiptLines, quote: { tbname: 'T_outProduct' } })
/** A list that shows these totals, whatever the books say by now. */
function showing(totals: Doc[], matchObj: Doc = {}) {
  const one = list()
  one.fa.zuvEvt1 = { datar: { tbname: 'T_outProduct', M_action: 'ChaXunFLSUM', matchObj } }
  // The list gets an array of its own, so taking out a row does not shorten `totals` while
  // batchListYes1 works through it. The rows are shared.
  one.tbData = [...totals]
  // A failure becomes the result, so a test can go on after a lost answer and look at the reason.
  return { one, settle: () => batchListYes1(one, totals, one.fa).catch((reason) => reason) }
}

/**
 * The returned id counts as stored. A mock that returns undefined stands for a refusal, and one
 * that throws for a lost answer.
 */
const storeReceipt = async (_: unknown, { detail }: Doc) => {
  books = books.filter(({ _id }) => !detail.some((line: Doc) => line.productId._id === _id))
  return 'new'
}
const ASKS = '确定要标记这些订单为已收款吗？'
/**
 * One inner array for each call of setSave, in the order of sending, which runs from the last
 * partner to the first.
 */
const settled = () => setSave.mock.calls.map(([, { detail }]) => detail.map(({ amount }: Doc) => amount))

// mockReset also drops one-time answers that a test has not used up. books is not reset here, so a
// test that settles has to fill it.
beforeEach(() => {
  dialogs.toasts.length = dialogs.questions.length = dialogs.timesToGoOn = 0
  setSave.mockReset().mockImplementation(storeReceipt)
})

test('open deliveries become one receipt with a line each, and credits do not lower its sum', () => {
  // Items come newest first, so the last one gives startDate and the date in names. The lines add
  // up to 130, but the amount is 100 + 50.
  const record = settlementOf(list().fa, [item(100, 9), item(-20, 7), item(50, 5)], 'T_outProduct')
  expect(record).toMatchObject({
    supplier: '小山茶铺',
    supplier_fid: 'c1',
    names: '小山茶铺26-03-05',
    amount: 150,
    dueAmount: 150,
    startDate: chinaTime(2026, 3, 5),
    endDate: chinaTime(2026, 3, 9),
  })
  expect(record.detail.map((line: any) => [line.productId._id, line.amount, line.unitPrice, line.tbname])).toEqual([
    ['i100', 100, 100, 'T_outProduct'],
    ['i-20', -20, -20, 'T_outProduct'],
    ['i50', 50, 50, 'T_outProduct'],
  ])
})

test('piece work is paid a quarter of the price, and at least 7.5', () => {
  const { fa } = list()
  fa.isPieceWork = true
  // 10 × 2 = 20, and a quarter of it, 5, is raised to 7.5. 40 × 2 = 80 gives 20.
  const sold = [10, 40].map((quantity) => ({ ...item(1, 1), quantity, unitPrice: 2 }))
  expect(settlementOf(fa, sold, '').detail.map((line: any) => line.amount)).toEqual([7.5, 20])
})

test('partners are settled from the last to the first; a partner without open items leaves the list, one whose receipt is refused stays', async () => {
  books = [...of('甲', 10), ...of('丙', 10)]
  const { one, settle } = showing(['甲', '乙', '丙'].map((supplier) => totalOf(supplier, 10)))
  // 丙 is sent first and stored, then 甲 is refused. 乙 has no items and is never sent, but counts as
  // not done: 3 - 1 = 2.
  setSave.mockImplementationOnce(storeReceipt).mockResolvedValueOnce(undefined)
  await settle()
  expect(dialogs.toasts).toEqual(['第2项乙操作失败！', '正在标记 丙', '正在标记 甲'])
  expect(one.tbData.map((row) => row._id)).toEqual(['甲'])
  expect(dialogs.questions).toEqual([ASKS + '\n甲 10元\n丙 10元\n共2家 20元', '收款完成1项，2项未完成！'])
})

test('the question names the advances since the last settlement, and the server is told which ones the user has seen', async () => {
  books = of('甲', 3265)
  const [ADVANCE, SETTLEMENT] = ['自定义', '加工款'] as const
  const received = (_id: string, type: string, dueAmount: number, day: number): Doc => {
    const register_date = chinaTime(2026, 3, day)
    return { _id, type, dueAmount, register_date }
  }
  paid = [received('c', ADVANCE, 1800, 9), received('b', ADVANCE, 500, 8), received('a', SETTLEMENT, 10, 7)]
  paid.push(received('0', ADVANCE, 70, 6))
  // The settlement of 03-07 is the limit, so the 70 from the day before is left out. 300 of the
  // newest advance is used up: 1800 - 300 + 500 = 2000.
  settlingLines = [{ sid: 'c', amount: 300 }]
  const { settle } = showing([totalOf('甲', 3265)])
  await settle()
  // Emptied before the checks, so that a failing one does not leave these advances to the tests
  // that follow.
  paid = []
  expect(dialogs.questions[0]).toBe(`${ASKS}\n甲 3265元（03-08至03-09另有自定义收款2000元）`)
  expect(setSave.mock.calls[0]![1]).toMatchObject({ seen_ahead: ['c', 'b'] })
})

test('when all partners on the list are settled, the next ones are loaded', async () => {
  books = [...of('甲', 10), ...of('乙', 7)]
  const { one, settle } = showing([totalOf('甲', 10)])
  one.isLoad = 'more'
  await settle()
  // batchListYes1 does not wait for fillUp, so the new rows may come after settle has ended.
  await expect.poll(() => one.tbData).toMatchObject([totalOf('乙', 7)])
})

const twelve = Array.from({ length: 12 }, (_, at) => at + 1)

/**
 * `total` is what the list shows and may differ from `open`. Without totalLeft, the partner must
 * have left the list.
 */
interface Case {
  open: Doc[]
  total: Doc
  filter?: Doc
  settledAmounts: number[]
  totalLeft?: Doc
  question: string
}

// Remarks appear only where sums differ. For 100, -20 and 50 the lines make 130, as on the list,
// so just the credit is named. 130 + 17 = 147 against 157 names the list's sum.
test.each<[string, Case]>([
  [
    'only what the list has found',
    {
      open: [item(40, 1, { names: '春茶' }), item(1000, 1)],
      total: totalOf('c1', 40),
      filter: { names: '春茶' },
      settledAmounts: [40],
      question: '小山茶铺 40元',
    },
  ],
  [
    'a total with a refund in it',
    {
      open: of('甲', 100, -20, 50),
      total: totalOf('甲', 130),
      settledAmounts: [100, -20, 50],
      question: '甲 150元（小于0的不计入）',
    },
  ],
  [
    'ten at a time',
    {
      open: of('甲', ...twelve),
      total: totalOf('甲', ...twelve),
      settledAmounts: twelve.slice(0, 10),
      totalLeft: totalOf('甲', 11, 12),
      question: '甲 本次10单 55元（未结共12单 78元）',
    },
  ],
  [
    'a total that has changed since the list was loaded',
    {
      open: of('甲', 130, 17),
      total: totalOf('甲', 157),
      settledAmounts: [130, 17],
      question: '甲 147元（列表上是157元）',
    },
  ],
  [
    'many deliveries, with a changed total',
    {
      open: of('甲', ...twelve),
      total: totalOf('甲', 77),
      settledAmounts: twelve.slice(0, 10),
      totalLeft: totalOf('甲', 11, 12),
      question: '甲 本次10单 55元（未结共12单 78元，列表上是77元）',
    },
  ],
])('the app settles exactly what it has asked the user about: %s', async (_, { open, total, filter, ...expected }) => {
  books = open
  const { one, settle } = showing([total], filter)
  await settle()
  // One record only: timesToGoOn is 0, so the offer to settle the remaining two is declined.
  expect(settled()).toEqual([expected.settledAmounts])
  expect(one.tbData).toMatchObject(expected.totalLeft ? [expected.totalLeft] : [])
  expect(dialogs.questions[0]).toBe(`${ASKS}\n${expected.question}`)
})

test('many open deliveries are settled ten at a time, and each question says what is left', async () => {
  // The first ten make 55 and leave 14 items. Then 11, 12 and 1 to 8 make 59, which leaves 9 to
  // 12, together 42.
  books = [...of('甲', ...twelve, ...twelve), ...of('乙', 7)]
  dialogs.timesToGoOn = 1
  const { one, settle } = showing([totalOf('甲', ...twelve, ...twelve), totalOf('乙', 7)])
  await settle()
  expect(dialogs.questions).toEqual([
    `${ASKS}\n甲 本次10单 55元（未结共24单 156元）\n乙 7元\n共2家 62元`,
    '收款完成！\n还有未结的，是否继续？\n甲 本次10单 59元（未结共14单 101元）',
    '收款完成！\n还有未结的，是否继续？\n甲 42元',
  ])
  expect(settled().map((lines) => lines.length)).toEqual([1, 10, 10])
  expect(one.tbData).toMatchObject([{ _id: '甲', p_ids: 4, dueAmount: 42 }])
  // The page is told once, at the end, and not after each round.
  expect(one.$emit).toHaveBeenCalledTimes(1)
})

test('a credit lowers the total on the list, but not the sum of the receipt: the user is told so', async () => {
  books = [...of('甲', 100, -20, 50), ...of('乙', 7)]
  await showing([totalOf('甲', 130), totalOf('乙', 7)]).settle()
  expect(dialogs.questions.at(-1)).toBe('收款完成！\n甲共150元，小于0的没有计入')
})

test('the user is told which delivery has nothing due, so that he can leave it out', async () => {
  books = of('甲', 10, 0).map((one, at) => ({ ...one, outNumber: `SPCK260${at}`, names: '样品' }))
  await showing([totalOf('甲', 10, 0)]).settle()
  // The check runs after the user has confirmed but before waitFor, so there is no progress text
  // either.
  expect(dialogs.toasts).toEqual(['操作被取消，第2项内容不完整：SPCK2601 样品'])
  expect(setSave).not.toHaveBeenCalled()
})

test('a settlement whose answer was lost is sent again, without any further deliveries', async () => {
  books = of('甲', ...twelve)
  const { one, settle } = showing([totalOf('甲', ...twelve)])
  // The server has stored the first ten, but the app does not learn of it and keeps the record as
  // unanswered.
  setSave.mockImplementationOnce(async (fa, record) => {
    await storeReceipt(fa, record)
    throw false
  })
  expect(await settle()).toBe(false)
  await settle()
  const [first, second] = setSave.mock.calls.map(([, record]) => record)
  // The unchanged total leads to the kept record before any items are fetched. A new record would
  // have taken 11 and 12.
  expect(second).toBe(first)
  expect(one.tbData).toMatchObject([totalOf('甲', 11, 12)])
})

test('after a lost answer, a new delivery for the same sum gets a receipt of its own', async () => {
  books = of('甲', 10)
  const total: Doc = { ...totalOf('甲', 10), endDate: chinaTime(2026, 3, 1) }
  const { settle } = showing([total])
  setSave.mockImplementationOnce(async (fa, record) => {
    await storeReceipt(fa, record)
    throw false
  })
  await settle()
  books = [item(10, 2, { _id: 'next', supplier: '甲', supplier_fid: '甲' })]
  // Sum and count are as before; only the later date tells the two totals apart. If the old record
  // were sent again, the new item would stay in books.
  total.endDate = chinaTime(2026, 3, 2)
  await settle()
  expect(books).toEqual([])
})
