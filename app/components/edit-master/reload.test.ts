/*
 * Checks how a form takes over a colleague's version. One test merges the loaded, the user's and
 * the colleague's version and looks at the amounts worked out afterwards; the other calls `reload`
 * for a form that is already closed.
 */
import { expect, test, vi } from 'vitest'
import type { TableData } from '#model/table.ts'
import { heads } from '#app/words/heads.ts'
import { pageData } from '#app/common/page/page.ts'
import lines from '#app/pages/tabbar/tabbar-5/group/production/work/detail/data.ts'
import work from '#app/pages/tabbar/tabbar-5/group/production/work/data.ts'
import type { Editor } from './editor.ts'
import { toast } from '#app/kit/dialogs.ts'
import { OVERTAKEN } from '#model/voucher.ts'
import { LEAST_PAY } from '#model/piece-rate.ts'
import { mergeIntoForm, reload } from './reload.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn(), modal: vi.fn(async () => false) }))

test('each line of piece work keeps its least pay when the user loads a colleague’s version', () => {
  const line = (_id: string, quantity: number, more = {}) => ({
    _id,
    quantity,
    unitPrice: 0.5,
    amount: LEAST_PAY,
    ...more,
  })
  const before = { _id: 'v', detail: [line('1', 2, { productId: { _id: 'g' } })] }
  const added = { ...line('', 4), productId: { _id: 'h' } }
  // Quantity 6 differs from the stored 2, and the added line has no stored partner, so
  // `mergeIntoForm` works out both amounts anew.
  const mine = { ...before, detail: [{ ...before.detail[0]!, quantity: 6 }, added] }
  const theirs = { ...before, names: '春' }
  const pageOf = (data: TableData) => ({ ...pageData(data), headArr: heads(data.tb_options!.columns) })
  const fa = { ...pageOf(work), detail: pageOf(lines) }
  // `myCol` is the same object as `mine`: the merge is done before its fields are deleted and
  // filled again.
  const editor = { fa, myCol: mine, focusedField: () => '', pending: { run: vi.fn() } } as unknown as Editor
  mergeIntoForm(editor, { before, mine, theirs })
  expect(editor.myCol).toMatchObject({
    names: '春',
    amount: 2 * LEAST_PAY,
    detail: [{ quantity: 6, amount: LEAST_PAY }, { amount: LEAST_PAY }],
  })
})

test('a user who has closed the form reads that a colleague has changed the record, and is asked nothing', async () => {
  // So bare an editor is enough, because `reload` returns at `$life.ended` before it uses `fa`.
  await reload({ myCol: { _id: 'v' }, $life: { ended: true } } as unknown as Editor)
  expect(toast).toHaveBeenCalledWith(OVERTAKEN)
})
