/*
 * Sends vouchers with likely typing slips to a test server and checks which questions come back
 * before anything is stored. A table of cases supplies the target table, a builder for the voucher
 * and the questions expected, and one shared body takes each case through refusal, consent and a
 * second save. The last test covers a receipt that is raised to exactly the whole debt. All of
 * them share the company and the rows that `beforeAll` inserts.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Doc } from '#model/request.ts'
import { count, findOne, insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { Office, type World } from './testing.ts'

let world: World, office: Office
/**
 * The debts below carry the same partner as the vouchers, because a line can't settle another
 * partner's debt.
 */
const partner = { supplier: '云朵烘焙', supplier_fid: 'partner' }
const worker = { _id: 'worker', name: '沈秋分' }
const payRun = { structure: '总经办', structure_fid: 'office' }
const paper = { _id: 'paper', name: '牛皮纸', unit: '张' }

beforeAll(async () => {
  world = await testServer()
  const boss = await world.person('boss')
  office = new Office(world, boss, await world.foundCompany(boss, '甲公司'))
  const { gid } = office
  await insert(world.db, 'T_Product', [{ ...paper, existCount: 10, gid }])
  await insert(world.db, 'T_staff', [{ ...worker, gid }])
  await insert(world.db, 'T_structure', [{ _id: 'office', structureName: '总经办', gid }])
  // The empty quantity matters: nothing numeric is left to compare with, so work on these pieces
  // raises no question.
  await insert(world.db, 'T_outDetail', [
    { _id: 'sold', name: '提袋', quantity: 100, gid },
    { _id: 'uncounted', name: '贺卡', quantity: '', gid },
  ])
  await insert(world.db, 'T_outProduct', [
    { _id: 'owed', names: '五月', dueAmount: 300, gid, ...partner },
    { _id: 'credit', names: '退货', dueAmount: -50, gid, ...partner },
  ])
})

/**
 * The item is copied, so cases that use the same constant don't put one shared object into several
 * forms.
 */
const line = (productId: Doc, quantity: unknown, unit: string, unitPrice = 1): Doc => ({
  productId: { ...productId },
  quantity,
  unit,
  unitPrice,
  amount: Number(quantity) * unitPrice,
})

// Vouchers are built by functions because this table is evaluated before `beforeAll` has set
// `world`. Questions are listed in the order the server joins them, lines first and sums after:
// 3000 against a debt of 300, then a discount of 3001 on 3000, which leaves -1. For a credit the
// comparison is mirrored: -80 goes beyond -50.
test.each<[string, string, () => Promise<Doc> | Doc, string[]]>([
  [
    'two tons of paper that is counted in sheets',
    'T_inProduct',
    () => ({ detail: [line(paper, 5, '张'), line(paper, '2.0', '吨', 6000)] }),
    ['第2项填了2吨，牛皮纸却按张计数：换算请填“入库单位”，否则存量变动2张'],
  ],
  [
    'work on more pieces than went out',
    'T_work',
    async () => ({ detail: [line((await findOne(world.db, 'T_outDetail', { _id: 'sold' }))!, 1000, '只')] }),
    ['第1项是1000，未结的只有100：提袋'],
  ],
  [
    'work on pieces that are not counted yet',
    'T_work',
    async () => ({ detail: [line((await findOne(world.db, 'T_outDetail', { _id: 'uncounted' }))!, 5, '张')] }),
    [],
  ],
  [
    'a receipt that is larger than the debt, with an even larger discount',
    'T_inMoney',
    async () => ({
      discount: 3001,
      detail: [line((await findOne(world.db, 'T_outProduct', { _id: 'owed' }))!, 1, '笔', 3000)],
    }),
    ['第1项是3000，未结的只有300：五月', '优惠额3001大于金额3000，实收额是-1'],
  ],
  [
    'a refund that is larger than the credit',
    'T_inMoney',
    async () => ({ detail: [line((await findOne(world.db, 'T_outProduct', { _id: 'credit' }))!, 1, '笔', -80)] }),
    ['第1项是-80，未结的只有-50：退货'],
  ],
  [
    'an advance that is added to the pay',
    'T_salary',
    () => ({
      ...payRun,
      detail: [{ productId: { ...worker }, name: worker.name, lead: 4000, lend: '800', amount: 4800 }],
    }),
    ['第1项沈秋分的预借800会加进工资，扣除请填-800'],
  ],
  [
    'an advance that is taken off the pay',
    'T_salary',
    () => ({
      ...payRun,
      detail: [{ productId: { ...worker }, name: worker.name, lead: 4000, lend: '-800', amount: 3200 }],
    }),
    [],
  ],
  ['a payment of 0', 'T_outMoney', () => ({ detail: [] }), ['没有明细，实付额是0']],
  ['a gift', 'T_outProduct', () => ({ discount: 10, detail: [line(paper, 10, '张')] }), []],
])(
  'before %s is stored, the user is asked only about what looks like a mistake',
  async (_, tbname, voucher, questions) => {
    const form = office.new({ ...partner, ...(await voucher()) })
    const countBefore = await count(world.db, tbname, {})
    if (questions.length) {
      // A string given to `toThrow` needs to be only a part of the message, so the closing words
      // after the questions are left out here.
      await expect(office.save(tbname, form)).rejects.toThrow(questions.join('\n'))
      // a yes to another question does not count
      await expect(office.save(tbname, form, { agreed: [`${questions[0]}0`] })).rejects.toThrow('是否继续？')
    }
    // Neither refused attempt may leave a record behind.
    expect(await count(world.db, tbname, {})).toBe(countBefore)
    expect(await office.saveAndAgree(tbname, form)).toEqual(questions)
    expect(await count(world.db, tbname, {})).toBe(countBefore + 1)
    form.record.remark = '已核对'
    // Only the remark differs from what is stored now, so this save has to pass without any
    // consent.
    await office.save(tbname, form)
  },
)

test('a user who raises a receipt to the whole debt is asked nothing', async () => {
  const [_id] = (await insert(world.db, 'T_outProduct', [{ ...partner, dueAmount: 0.8, gid: office.gid }])).ids as [
    string,
  ]
  const form = office.new({
    ...partner,
    detail: [line((await findOne(world.db, 'T_outProduct', { _id }))!, 1, '笔', 0.1)],
  })
  await office.save('T_inMoney', form)
  // The first save left 0.7, and the 0.1 that this line settled is added again, so 0.8 is
  // available and 0.8 is not more. Plain floating-point addition would give 0.7999999999999999 and
  // raise a false question.
  Object.assign(form.record.detail[0], { unitPrice: 0.8, amount: 0.8 })
  expect(await office.saveAndAgree('T_inMoney', form)).toEqual([])
})
