/*
 * Runs `evaluate` on formulas whose titles come from two records, and compares the value, or the
 * message if the formula is refused.
 */
import { expect, test } from 'vitest'
import { evaluate } from './formula.ts'

const line = {
  titles: ['数量', '单价', '长', '宽', '入库数量', '空', '文字'],
  ids: ['quantity', 'unitPrice', 'long', 'wide', 'conQuantity', 'nothing', 'words'],
  record: { quantity: 3, unitPrice: '2.5', long: 2, wide: 3, conQuantity: 1, nothing: '', words: '大' },
}
/**
 * 单价 is a title in `line` too. The first source that has a title wins, so 数量*单价*1.2 is 3*2.5*1.2 =
 * 9, and this 100 stays unused.
 */
const goods = {
  titles: ['单价', '尺寸', '厚度', '编号', '负'],
  ids: ['unitPrice', 'size', 'height', 'code', 'minus'],
  record: { unitPrice: 100, size: '1000*1000', height: '250', code: '007', minus: -5 },
}

// Values are rounded to four places, a half upwards: 0.00015*3 is 0.00045 and becomes 0.0005.
test.each([
  ['数量*单价*1.2', 9],
  ['长*宽', 6],
  ['2+3*4-6/3', 12],
  ['10-2-3', 5],
  ['(2+3)*(4-(-1))', 25],
  ['.5+1.', 1.5],
  ['1/3', 0.3333],
  ['0.00015*3', 0.0005],
  ['空+1', 1],
  ['数量/0', Infinity],
  ['入库数量/(尺寸*厚度/1000000000000)', 4000],
  ['编号*1', 7],
  ['2*负', -10],
  ['0/0', '计算失败'],
  ['2-负', '计算失败,算式错误 “2--5”'],
  ['(数量', '计算失败,算式错误 “(3”'],
  ['012', '计算失败,算式错误 “012”'],
  ['2(3)', '计算失败,算式错误 “2(3)”'],
  ['文字*2', '计算失败,算式错误 “大*2”'],
  ['数量2', '计算失败,算式错误 “3 2”'],
  ['数量*-1', '错误算式符号 “ *- ”'],
  ['数量 * 2', '错误的字符“   ”'],
  ['数量×2', '错误的字符“ × ”'],
  ['数量*重量', '没有找到列名“重量”'],
])('the formula %s gives %j', (formula, expected) => {
  const { result, msg, data } = evaluate(formula, [line, goods])
  expect(result ? data : msg).toBe(expected)
})
