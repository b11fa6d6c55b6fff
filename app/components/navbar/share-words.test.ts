/*
 * Checks the greeting and the sentence that `wordsFor` writes for a list, a single record and a
 * list of sums. The helpers build only as much of a table as the function reads: its name, its
 * columns and the slots of its cards.
 */
import { expect, test } from 'vitest'
import { wordsFor } from './share-words.ts'

const slot = (colname: string) => ({ project: '', cnColName: '', colname, title: '', checked: false })
/**
 * The title's field stands at place 1 and the lines of the card start at place 4, the places that
 * `wordsFor` reads.
 */
const table = (title = '', ...others: string[]) => ({
  tbname: '商品',
  columns: [],
  listMode: ['', title, '', '', ...others].map(slot),
})
/**
 * Two records more than the text names, so the cut shows. The empty `b` must leave neither a label
 * nor a separator behind.
 */
const seven = Array.from({ length: 7 }, (_, at) => ({
  name: `n${at}`,
  supplier: `s${at}`,
  productId: `65f0${at}`,
  a: at + 1,
  b: '',
}))

test.each([
  ['names as titles', ['name', 'a'], '嗨，小主:', '这是 n0 1,n1,2,n2,3,n3,4,n4,5,等的 商品 记录，请查收！'],
  ['customers as titles', ['supplier', 'a', 'b'], '嗨，s0:', '这是 1,2,3,4,5,等的 商品 记录，请查收！'],
  ['ids as titles', ['productId', 'a'], '嗨，小主:', '这是 1,2,3,4,5,等的 商品 记录，请查收！'],
  ['no titles', [], '嗨，小主:', '商品 已经完成！等的 商品 记录，请查收！'],
])('a poster names at most five records of a list whose cards have %s', (_, fields, headerText, partText) =>
  expect(wordsFor(seven, table(...fields))).toEqual({ headerText, partText }),
)

// The sum is `dueAmount`, not `amount`, and the unpaid rest appears only once a part is paid.
test('a poster for a single record names its goods and its sum', () => {
  const lines = { supplier: '甲', orderNums: 'K1', names: '纸盒', detail: [1, 2], amount: 35, dueAmount: 30 }
  expect(wordsFor(lines, table())).toEqual({
    headerText: '嗨，甲:',
    partText: 'K1 商品 已经完成！纸盒等，共2项, 合计金额30元。',
  })
  expect(wordsFor({ ...lines, used: 1, rest: 10 }, table()).partText).toMatch('合计金额30元，未结10元。')
  expect(wordsFor({ name: 'x' }, table()).partText).toBe('商品 已经完成！')
})

test('a poster about debts says what each sum is, and when it was reckoned', () => {
  const slots = [slot(''), slot('supplier'), slot(''), slot(''), { ...slot('due'), cnColName: '未结总额' }]
  // `wordsFor` finds this column by its id; its type lets the timestamp appear as a date, here in
  // UTC+8.
  const columns = [{ id: 'up_time', title: '', type: 'calendar' }]
  const debts = [{ supplier: '茶铺', due: 1200, up_time: 1700000000000 }]
  const { partText } = wordsFor(debts, { tbname: '应收列表', columns, listMode: slots }, true)
  expect(partText).toBe('这是 未结总额1200,等的 应收列表 记录，统计时间 2023-11-15 06:13:20，请查收！')
})
