/*
 * Checks the three-way merge of a record that was changed in two places: `before` is the common
 * starting point, `mine` the user's form, `theirs` the stored version. The result starts from
 * `theirs` and takes over what the user has changed; a conflict is reported where both sides
 * differ from `before` and from each other. Lines are matched by `_id`, or by the key that the
 * form gave a new line before it had an id.
 */
import { expect, test } from 'vitest'
import { col } from '#app/words/columns.ts'
import type { Doc } from '#model/request.ts'
import { merge } from './merge.ts'

/**
 * The user's 7 for `amount` is dropped in the first test since the column is read-only: such
 * fields keep the stored value, here 3.
 */
const columns = [
  col('supplier', '客户', 'selSupplier', { selTbname: 'T_groupBook' }),
  col('names', '系列名称', 'text'),
  col('remark', '备注', 'text'),
  col('amount', '金额', 'number', { readOnly: true }),
]
const lineColumns = [col('productId', '引用ID', 'cardObj'), col('quantity', '数量', 'number')]

test('two users change a record: both changes stay; if both change the same field, the user who saves last keeps his value, and is told his colleague’s value', () => {
  const line = (_id: string, quantity: number, existCount = 5): Doc => ({
    _id,
    quantity,
    productId: { _id: 'g', existCount },
  })
  const before = { _id: 'v', names: '春', remark: '旧', amount: 1, save_key: 'a', detail: [line('1', 1), line('2', 2)] }
  const mine = { ...before, names: '夏', remark: '急', amount: 7 }
  mine.detail = [line('1', 10), line('2', 2), { quantity: 3, productId: { _id: 'h' } }, { quantity: 5, form_key: 'k' }]
  const theirs = { ...before, remark: '缓', supplier: '茶铺', supplier_fid: 's', amount: 3, save_key: 'b' }
  theirs.detail = [line('1', 4, 1), line('2', 8, 1), line('3', 1), { ...line('4', 5), line_key: 'k' }]
  const { record, conflicts } = merge({ before, mine, theirs }, columns, lineColumns)
  expect(record).toMatchObject({
    names: '夏',
    remark: '急',
    supplier: '茶铺',
    supplier_fid: 's',
    amount: 3,
    save_key: 'b',
  })
  // 10 is the user's value in a conflict, 8 the colleague's change to a line that the user left
  // alone, 1 the colleague's new line, 5 the user's line that is already stored, and 3 his line
  // that is not.
  expect(record.detail.map(({ quantity }: Doc) => quantity)).toEqual([10, 8, 1, 5, 3])
  // Goods are compared by `_id` alone, so a different stock is no conflict, and the newer count
  // from `theirs` stays.
  expect(record.detail[0].productId.existCount).toBe(1)
  expect(conflicts).toEqual(['备注：您的是“急”，对方的是“缓”', '第1项 数量：您的是“10”，对方的是“4”'])
})

test('the answer to a save comes late: new lines that the user has corrected or removed meanwhile stay corrected or removed', () => {
  const before = { _id: 'v', detail: [] }
  const goods = (existCount: number) => ({ _id: 'g', existCount })
  const mine = {
    ...before,
    form_corrects: ['late save'],
    detail: [{ quantity: 6, form_key: 'k', productId: goods(9) }],
  }
  const sent = { save_key: 'late save', productId: goods(4) }
  const theirs = {
    ...before,
    detail: [
      { _id: '1', quantity: 5, line_key: 'k', ...sent },
      { _id: '2', ...sent },
    ],
  }
  const { record, conflicts } = merge({ before, mine, theirs }, columns, lineColumns)
  expect(record.detail).toEqual([{ _id: '1', quantity: 6, line_key: 'k', ...sent }])
  expect(record.form_corrects).toEqual(['late save'])
  expect(conflicts).toEqual(['第1项 数量：您的是“6”，对方的是“5”'])
})

test('the user reads what he had typed on a line that a colleague has removed', () => {
  const lines = (...counts: number[]) => counts.map((quantity, at) => ({ _id: `${at}`, name: '裱画', quantity }))
  const before = { _id: 'v', detail: lines(1, 2, 3) }
  const theirs = { ...before, detail: lines(1) }
  const { record, conflicts } = merge(
    { before, mine: { ...before, detail: lines(1, 2, 30) }, theirs },
    columns,
    lineColumns,
  )
  expect(record.detail).toEqual(lines(1))
  expect(conflicts).toEqual(['第3项裱画 数量：您的是“30”，对方已删除该项'])
})

test('two users add a file each, and both stay without a question', () => {
  const files = (...names: string[]) => names.map((name) => ({ name }))
  const before = { _id: 'v', files: '' }
  const versions = { before, mine: { ...before, files: files('甲') }, theirs: { ...before, files: files('乙') } }
  // in some tables this column is read-only, but users still add files
  expect(merge(versions, [col('files', '附件', 'file', { readOnly: true })])).toEqual({
    record: { _id: 'v', files: files('甲', '乙') },
    conflicts: [],
  })
})
