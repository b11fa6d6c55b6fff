/*
 * Takes `watchTyping` through one save: the record is sent, the user types or does not, the answer
 * comes, `learn` brings it into the record, and `stored` tells whether anything is left to save.
 * `arrived` runs before `learn` because it compares the form with what was sent, and values from
 * the answer must not pass for typing.
 */
import { expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import { learn } from '#model/voucher.ts'
import { col } from '#app/words/columns.ts'
import { watchTyping } from './since.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))

const pageOf = (...columns: ReturnType<typeof col>[]) => ({ tb_options: { columns } })
const fa = {
  ...pageOf(col('remark', '备注', 'text'), col('discount', '折扣', 'number')),
  detail: pageOf(col('quantity', '数量', 'number')),
}

test.each([
  ['a line', (record: Doc) => (record.detail[0].quantity = 7), true],
  ['the record', (record: Doc) => (record.remark = '急'), true],
  ['nothing: what the answer changes is stored', () => {}, false],
])('while a voucher is being saved its user changes %s', (_, types, isMore) => {
  const record: Doc = { remark: '', discount: '5', detail: [{ quantity: 1, form_key: 'k' }] }
  const editor: any = { fa, settled: () => {} }
  const typing = watchTyping(editor, record)
  types(record)
  typing.arrived()
  const answer = { id: 'v', record: { discount: 5 }, lines: [{ _id: '1', amount: 3 }], messages: [] }
  learn(record, [...record.detail], answer)
  expect(typing.stored()).toBe(isMore)
  // The same in all three cases: quantity stays 1 and remark stays empty, as sent, even where the
  // form now holds 7 or 急, while the ids, the amount and the discount 5 come from the answer.
  const saved = { _id: 'v', remark: '', discount: 5, detail: [{ _id: '1', quantity: 1, amount: 3, form_key: 'k' }] }
  expect(JSON.parse(JSON.stringify(editor.loaded))).toEqual(saved)
})
