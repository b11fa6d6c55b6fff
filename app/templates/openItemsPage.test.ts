/*
 * Calls the page's `choose` with a stub in place of the page, and reads the question that the user
 * would get. The list opens with `supplierId`, so the rows count as single deliveries and not as
 * sums of partners.
 */
import { expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import receipts from '#app/pages/tabbar/tabbar-5/group/finance/inMoney/data.ts'
import receiptLines from '#app/pages/tabbar/tabbar-5/group/finance/inMoney/detail/data.ts'
import { testList } from '#app/components/list-master/testing.ts'

const modal = vi.hoisted(() => vi.fn())
vi.mock('#app/kit/dialogs.ts', async (original) => ({ ...(await original<object>()), modal }))
vi.mock('#app/common/request/request.ts', async (original) => ({
  ...(await original<object>()),
  rowsOf: async () => [],
}))
const { openItemsPage } = await import('./openItemsPage.ts')

test('before a user marks deliveries as paid, he reads the sum of the receipt: amounts below 0 do not lower it', async () => {
  // The sum is 100 + 50 = 150; with the -20 it would be 130.
  const rows = [100, -20, 50].map((dueAmount): Doc => ({ supplier: '甲', supplier_fid: 'c1', dueAmount }))
  const { fa } = testList(receipts, { opid: 'supplierId', detail: receiptLines, quote: { tbname: 'T_outProduct' } })
  fa.permission.add = true
  const { choose } = openItemsPage(receipts, { title: '' }).settings
  // The mocked `modal` returns undefined, which counts as a refusal, so the empty `master` is
  // never asked to store anything.
  await choose.call({ chosenRows: () => rows, master: () => ({}) }, 'save', fa)
  expect(modal.mock.lastCall![0].content).toBe('确定要标记这些订单为已收款吗？\n甲 150元（小于0的不计入）')
})
