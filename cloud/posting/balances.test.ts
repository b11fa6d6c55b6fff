/*
 * Saves, corrects and deletes one payment, and follows how the balances of partner and company
 * move. The steps build on each other: `record` plays the form, takes over what each save answers,
 * and goes into the next save, so their order matters.
 */
import { expect, test } from 'vitest'
import { tableAt } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import { prepareSave } from '#model/voucher.ts'
import { findOne, insert } from '#cloud/store/index.ts'
import { testDatabase } from '#cloud/store/testing.ts'
import type { Clerk } from './clerk.ts'
import { removeVoucher } from './remove.ts'
import { saveVoucher } from './save.ts'
import { voucherFrom } from './vouchers.ts'

/** No table of the app moves balances today. Here payments do: for this test their column `supplier` gets a `datar`. */
const route = 'pages/tabbar/tabbar-5/group/finance/outMoney'
/**
 * A copy, because the next line changes a column and the app's own table must stay as it is.
 */
const table: TableData = structuredClone(tableAt(route)!)
table.tb_options!.columns[0]!.datar = { tbname: 'T_groupBook' }
const payments = voucherFrom(table, tableAt(`${route}/detail`)!)

const db = await testDatabase([
  'T_groupBook',
  'T_group',
  'T_formula',
  'T_inProduct',
  ...[payments.tbname, payments.lineTable].map((name) => ({ name, keys: ['productId', 'serialNumber'] })),
])
const clerk: Clerk = {
  uid: 'me',
  gid: 'firm',
  otherCompanies: [],
  sees: async () => false as const,
  refuseIdsOfOtherCompanies: async () => {},
  address: '',
  requireRight: async () => ({}),
  addGoods: async () => [],
  askApproval: async () => {},
  askApprovalAgain: async () => {},
}

/**
 * Gives undefined as long as `used` is not set, so `b` with its initial 50 counts as untouched
 * until a payment has moved it.
 */
const balanceOf = async (tbname: string, _id: string) => {
  const { balanceAccount, used } = (await findOne(db, tbname, { _id }))!
  return used ? balanceAccount : undefined
}

test('a payment moves the balances of its partner and the company; a corrected payment corrects them, a deleted one moves them back', async () => {
  await insert(db, 'T_group', [{ _id: 'firm', gid: '', balanceAccount: '1000' }])
  await insert(db, 'T_groupBook', [
    { _id: 'a', gid: 'firm', balanceAccount: 'NaN' },
    { _id: 'b', gid: 'firm', balanceAccount: 50 },
    { _id: 'c', gid: 'other' },
  ])
  let key = 0
  const record: Doc = { supplier_fid: 'a', dueAmount: 12.25, detail: [] }
  const save = async (changes: Doc) => {
    Object.assign(record, changes)
    const sent = prepareSave(record, () => `key ${++key}`)
    const saved = await db.transaction((tx) => saveVoucher(tx, payments, sent, clerk))
    // The answer holds just the fields that differ from what was sent. Merged in, they make the
    // next save a correction of this voucher, and give `record._id` for the deletion.
    Object.assign(record, saved.record)
    return saved.messages
  }
  const balances = async () => [
    await balanceOf('T_groupBook', 'a'),
    await balanceOf('T_groupBook', 'b'),
    await balanceOf('T_group', 'firm'),
  ]

  // The balance `NaN` counts as 0. The amount 12.25 is rounded to 12.3 before it is subtracted:
  // 1000 - 12.3 = 987.7, while rounding afterwards would give 987.8.
  expect(await save({})).toEqual(['往来账调整成功-12.3', '余额调整成功987.7'])
  expect(await balances()).toEqual(['-12.3', undefined, '987.7'])
  expect(await save({})).toEqual(['往来账调整无变化', '余额调整无变化'])
  // The old payment is taken back first: `a` returns to 0.0, `b` goes from 50 to 30.0, and the
  // company from 987.7 + 12.3 - 20 to 980.0.
  expect(await save({ supplier_fid: 'b', dueAmount: '20' })).toEqual(['往来账调整成功30.0', '余额调整成功980.0'])
  expect(await balances()).toEqual(['0.0', '30.0', '980.0'])
  // `c` belongs to another company, and counts as deleted: the balances of `b` and `firm` move back
  expect(await save({ supplier_fid: 'c' })).toEqual(['收款方已被删除，本单只保留名称', '余额调整成功1000.0'])
  expect(await balances()).toEqual(['0.0', '50.0', '1000.0'])
  await save({ supplier_fid: 'b' })
  expect(await balances()).toEqual(['0.0', '30.0', '980.0'])
  await db.transaction((tx) => removeVoucher(tx, payments, record._id, clerk))
  expect(await balances()).toEqual(['0.0', '50.0', '1000.0'])
  // Without its id and keys the record is saved as a new voucher. It has no earlier payment to
  // take back and its partner counts as deleted, so no balance moves and the one message is about
  // the partner.
  expect(await save({ supplier_fid: 'c', _id: '', form_key: '', save_key: '' })).toEqual([
    '收款方已被删除，本单只保留名称',
  ])
  expect(await balances()).toEqual(['0.0', '50.0', '1000.0'])
})
