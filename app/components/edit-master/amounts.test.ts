/*
 * Drives `numChange` and `calculate` with hand-made editors, to pin down when a form refuses a
 * quantity and which prices and amounts it works out. The tables are the app's own, while the
 * stock query and the messages are mocked. Results are read from the line, which the code changes
 * in place, and from the counts of refusals and messages.
 */
import { expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { Life } from '#app/kit/life.ts'
import { heads } from '#app/words/heads.ts'
import { goodsTable } from '#app/words/goods-table.ts'
import { moneyLines } from '#app/words/money-tables.ts'
import goodsOut from '#app/pages/tabbar/tabbar-5/group/production/outProduct/detail/data.ts'
import { calculate, numChange } from './amounts.ts'
import { editorState } from './editor.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))
vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(), zuvData: vi.fn() }))

/**
 * Without a number the query rejects, which plays a server that does not answer.
 */
const stock = (existCount?: number) =>
  vi.mocked(rowsOf).mockImplementation(async () => {
    if (existCount === undefined) throw false
    return [{ existCount }]
  })

const counted = { isStatistics: '1', unit: '张' }

// The last value is the stock that the server reports now. Only what is added counts: 7 after a
// stored 2 takes 5 more and leaves 0, while 8 takes 6 more, and 5 - 6 = -1 is refused.
test.each([
  ['a user can deliver the whole stock', { quantity: 7, oldQuantity: 2 }, { ...counted, existCount: 5 }, 7],
  ['the form refuses more than the stock', { quantity: '8', oldQuantity: 2 }, { ...counted, existCount: 5 }, '', 5],
  ['the form accepts 8 pieces if the stock has grown to 100', { quantity: 8 }, { ...counted, existCount: 5 }, 8, 100],
  ['the form accepts any quantity if the server does not answer', { quantity: 8 }, { ...counted, existCount: 5 }, 8],
  [
    'the form accepts the stored quantity of a line, even if the stock is below 0',
    { quantity: 2, oldQuantity: 2 },
    { ...counted, existCount: -5 },
    2,
  ],
  ['the form accepts goods whose stock is not counted', { quantity: 8 }, { isStatistics: '0', existCount: 5 }, 8],
  ['the form accepts a quantity just below 1e15', { quantity: 1e15 - 1 }, {}, 1e15 - 1],
  ['the form replaces a quantity of 1e15 by 0', { quantity: 1e15 }, {}, 0],
])('%s', async (_, line: Doc, productId, quantity, stockNow?: number) => {
  vi.mocked(toast).mockClear()
  stock(stockNow)
  // `later` runs its work at once, so the 0 that replaces 1e15 is already there when the test
  // looks.
  const editor: any = {
    fa: { quote: goodsTable('商品') },
    refusals: 0,
    $life: { later: (_ms: number, work: () => void) => work() },
  }
  const delivered: Doc = { ...line, productId }
  await numChange(editor, delivered)
  expect(delivered.quantity).toBe(quantity)
  const isRefused = line.quantity !== quantity
  expect([editor.refusals, vi.mocked(toast).mock.calls.length]).toEqual(isRefused ? [1, 1] : [0, 0])
})

test('a new purchase price changes the sale price, and a message tells the user the old sale price', () => {
  vi.mocked(toast).mockClear()
  const { tb_options } = goodsTable('商品')
  const goods: Doc = { buyPrice: 10, unitPrice: 12 }
  const fa = { tb_options, headArr: heads(tb_options.columns), opid: 'id' }
  const editor: any = { ...editorState(new Life()), fa, myCol: goods, focusedField: () => '' }
  // The last number counts the messages so far. A typed 20 gives 20 * 1.5 = 30, and leaving the
  // field then tells of the change from 12. A typed 8 gives 12 again, so leaving adds no message.
  for (const [kind, buyPrice, unitPrice, toasts] of [
    ['valueCheck', 10, 12, 0],
    ['calculate', '', 12, 0],
    ['calculate', '2', 3, 0],
    ['calculate', '20', 30, 0],
    ['valueCheck', '20', 30, 1],
    ['calculate', '8', 12, 1],
    ['valueCheck', '8', 12, 1],
  ] as const) {
    goods.buyPrice = buyPrice
    calculate(editor, [6, kind, goods, 'buyPrice'])
    expect([goods.unitPrice, vi.mocked(toast).mock.calls.length]).toEqual([unitPrice, toasts])
  }
  expect(toast).toHaveBeenCalledWith('销售价随采购价由 12 改为 30')
})

test('when a user delivers more reams than are in stock, the form empties the quantity and leaves it empty', async () => {
  const { tb_options } = goodsOut
  // 3 reams of 2 sheets make 6, one more than the stock of 5.
  const converted = { unit: '张', conUnit: '令', formula: '出库数量*2', conQuantity: '3', conUnitPrice: '1' }
  const line: Doc = { ...converted, quantity: 1, unitPrice: 1, productId: { ...counted, existCount: 5 } }
  stock(5)
  const headArr = heads(tb_options.columns)
  const fa = { tb_options, headArr, opid: 'tempId', symbols: '-', quote: { headArr: [[], [], []] } }
  const page = { focusedField: () => '', $life: { later: () => () => {} } }
  const editor: any = { ...editorState(new Life()), fa, myCol: line, ...page }
  // The two later rounds name no field, as `recalculate` does. If `conQuantity` still held 3, they
  // would work out 6 again and refuse it a second time.
  for (const changed of ['conQuantity', '', '']) {
    calculate(editor, [4, 'calculate', line, changed])
    await editor.pending.finish()
    expect([line.quantity, line.conQuantity, editor.refusals]).toEqual(['', '', 1])
  }
})

test('a line keeps its cents when the user empties the quantity and types it again', () => {
  const { tb_options } = moneyLines('+', 'T_outProduct')
  const line: Doc = { quantity: '', unit: '笔', unitPrice: 59.45, amount: 59.45 }
  const fa = { tb_options, headArr: heads(tb_options.columns), opid: 'tempId' }
  for (const [focused, quantity] of [
    ['quantity', ''],
    ['', '1'],
  ]) {
    // Without `symbols` there is no conversion and no stock check. The empty quantity gets its
    // default only in a copy, from which the amount is worked out.
    calculate({ fa, myCol: line, pending: { run() {} }, focusedField: () => focused } as any, [
      4,
      'calculate',
      line,
      'quantity',
    ])
    expect(line).toMatchObject({ quantity, amount: 59.45 })
  }
})
