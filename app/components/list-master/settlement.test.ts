import { beforeEach, expect, test, vi } from 'vitest'
import { chinaTime } from '#model/clock.ts'
import type { ZuvEvt } from '#model/request.ts'
import receipts from '#app/pages/tabbar/tabbar-5/group/finance/inMoney/data.ts'
import receiptLines from '#app/pages/tabbar/tabbar-5/group/finance/inMoney/detail/data.ts'
import { listOver } from './testing.ts'

const said = vi.hoisted(() => ({ toasts: [] as string[], questions: [] as string[] }))
vi.mock('#app/kit/dialogs.ts', () => ({
  toast: (text: string) => void said.toasts.push(text),
  loading: (text: string) => void said.toasts.push(text),
  hideLoading: () => {},
  modal: async ({ content }: { content: string }) => said.questions.push(content),
}))
const openItems = vi.hoisted(() => vi.fn())
vi.mock('#app/common/fun/request.ts', async (original) => ({
  ...(await original<object>()),
  zuvData: async ({ datar }: ZuvEvt) => openItems(datar),
  rowsOf: async (datar: ZuvEvt['datar']) => openItems(datar),
}))
const setSave = vi.hoisted(() => vi.fn())
vi.mock('#app/common/fun/setSave.ts', () => ({ setSave }))
const { batchListYes1, settlementOf } = await import('./settlement.ts')

const item = (dueAmount: number, day: number) => ({
  _id: `i${dueAmount}`,
  supplier: '小山茶铺',
  supplier_fid: 'c1',
  dueAmount,
  register_date: chinaTime(2026, 3, day),
})
const list = () => listOver(receipts, { detail: receiptLines, quote: { tbname: 'T_outProduct' } })
beforeEach(() => {
  said.toasts.length = said.questions.length = 0
})

test('open items become one record with a line each; what is below 0 does not lower its sum', () => {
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

test('work is settled at its piece rate, and at least at the least pay', () => {
  const { fa } = list()
  fa.isPieceWork = true
  const sold = [10, 40].map((quantity) => ({ ...item(1, 1), quantity, unitPrice: 2 }))
  expect(settlementOf(fa, sold, '').detail.map((line: any) => line.amount)).toEqual([7.5, 20])
})

test('counterparties are settled from the last to the first; a refused one stays, and is not called done', async () => {
  const totals = ['甲', '乙', '丙'].map((supplier) => ({ _id: supplier, supplier }))
  const one = list()
  one.tbData = [...totals]
  openItems.mockImplementation(({ matchObj: { supplier_fid: supplier } }) =>
    supplier === '乙' ? [] : [{ ...item(10, 1), supplier }],
  )
  setSave.mockResolvedValueOnce('new').mockResolvedValueOnce(undefined)
  await batchListYes1(one, totals, one.fa)
  expect(said.toasts).toEqual(['正在标记 丙', '第2项乙操作失败！', '正在标记 甲'])
  expect(one.tbData.map((row) => row._id)).toEqual(['甲', '乙'])
  expect(said.questions).toEqual(['收款完成1项，2项未完成！'])
})
