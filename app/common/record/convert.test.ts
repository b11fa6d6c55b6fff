/*
 * Runs `calculateFormula` on a line of a delivery and looks at what it leaves behind: changed
 * fields, hidden columns and the number of requests. `changesAfter` makes a new page for each run,
 * reports one changed column and compares the line with a copy taken before, because the function
 * changes the line in place. The server is a fake `ask` that is passed in, so a test can choose
 * which formula and price were used last. The mocked `toast` is shared, and its calls are cleared
 * before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Doc, ZuvEvt } from '#model/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { da } from '#app/common/data/da.ts'
import { calculateFormula } from './convert.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn(), modal: vi.fn() }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn() }))
vi.mock('#app/common/request/request.ts', () => ({ zuvData: vi.fn() }))
vi.mock('#app/tables.ts', () => ({
  placeOf: (tbname: string) => ({ route: tbname, data: { tbname } }),
  ownerOfLines: () => ({ data: { tbname: 'T_outProduct' } }),
}))

const titles = ['出库数量', '数量', '公式', '出库单价']
const ids = ['conQuantity', 'quantity', 'formula', 'conUnitPrice']
/**
 * A formula names columns by their titles: the first row of `headArr` holds these, the second the
 * ids. 尺寸 stands in the heads of `quote`, and its value comes from the goods in `productId`. Three
 * of the four columns begin hidden, so a count of 0 means that the conversion was shown.
 */
const page = () =>
  ({
    tbname: 'T_outDetail',
    headArr: [titles, ids, [0, 1, 2, 3]],
    quote: { headArr: [['尺寸'], ['size'], [0]] },
    tb_options: { columns: ids.map((id) => ({ id, hidden: id !== 'quantity' })) },
  }) as any

const goods = { _id: 'P', size: '2' }
/**
 * Here 10 / 2 gives a quantity of 5, and the price becomes 3 * 10 / 5 = 6: the amount of 30 stays
 * the same.
 */
const stored = { unit: '张', conUnit: '吨', formula: '出库数量/2', conQuantity: 10, conUnitPrice: 3, productId: goods }

const atLatestPrice = { unitpriceoption: '1' }

/**
 * Without a price the second kind of request gets `false`, which must count as nothing found.
 */
const remembered = (formula: string, price?: Doc) =>
  vi.fn(async ({ datar }: ZuvEvt) => (datar.tbname === 'T_formula' ? [{ formula }] : price ? [price] : false))

beforeEach(() => {
  da.gid = 'G'
  vi.mocked(toast).mockClear()
})

/**
 * The remembered formula gives 10 * 2 = 20 and a price of 1.5, the stored one 5 and 6, so the
 * result tells which of them was used.
 */
async function changesAfter(changed: string, line: Doc, ask = remembered('出库数量*尺寸')) {
  const fa = page()
  const before = structuredClone(line)
  await calculateFormula([0, 'calculate', line, changed], fa, ask)
  const hiddenColumns = fa.tb_options.columns.filter((column: Doc) => column.hidden).length
  // As JSON the number 5 and the text 5.0000 differ, so a change of type counts too.
  const differs = Object.keys(line).filter((key) => JSON.stringify(line[key]) !== JSON.stringify(before[key]))
  return {
    changes: Object.fromEntries(differs.map((key) => [key, line[key]])),
    hiddenColumns,
    requests: ask.mock.calls.length,
  }
}

test.each<[string, string, Doc, { changes: Doc; hiddenColumns: number; requests: number }]>([
  [
    'a changed quantity is converted',
    'conQuantity',
    { ...stored },
    { changes: { quantity: '5.0000', unitPrice: '6.0000' }, hiddenColumns: 0, requests: 0 },
  ],
  [
    'an opened line stays as it is',
    '',
    { ...stored, quantity: 7, unitPrice: 1 },
    { changes: {}, hiddenColumns: 0, requests: 0 },
  ],
  [
    'a typed formula is kept',
    'formula',
    { ...stored, formula: '出库数量*1' },
    { changes: { quantity: '10.0000', unitPrice: '3.0000' }, hiddenColumns: 0, requests: 0 },
  ],
  [
    'when the user changes a unit, the line gets the formula last used with the new one',
    'conUnit',
    { ...stored },
    { changes: { formula: '出库数量*尺寸', quantity: '20.0000', unitPrice: '1.5000' }, hiddenColumns: 0, requests: 1 },
  ],
  [
    'a line without a formula gets the one last used with its units',
    'conQuantity',
    { ...stored, formula: '' },
    { changes: { formula: '出库数量*尺寸', quantity: '20.0000', unitPrice: '1.5000' }, hiddenColumns: 0, requests: 1 },
  ],
  [
    'a formula that the user has just emptied stays empty',
    'formula',
    { ...stored, formula: '' },
    { changes: {}, hiddenColumns: 0, requests: 0 },
  ],
  [
    'a line whose two units are the same needs no conversion',
    'conUnit',
    { ...stored, conUnit: '张', formula: '' },
    { changes: { conQuantity: '', conUnitPrice: '' }, hiddenColumns: 3, requests: 0 },
  ],
  [
    'a line whose second unit is empty needs no conversion, even if it has a formula',
    'conUnit',
    { ...stored, conUnit: '', quantity: 5 },
    { changes: { conQuantity: '', conUnitPrice: '' }, hiddenColumns: 3, requests: 0 },
  ],
  [
    'a formula that gives 0 makes the quantity 0, and leaves the price',
    'formula',
    { ...stored, formula: '出库数量*0', unitPrice: 4 },
    { changes: { quantity: '0.0000' }, hiddenColumns: 0, requests: 0 },
  ],
  [
    'a quantity of 0 in the second unit is 0 in the first',
    'conQuantity',
    { ...stored, conQuantity: 0, quantity: '5.0000', unitPrice: '6.0000' },
    { changes: { quantity: '0.0000' }, hiddenColumns: 0, requests: 0 },
  ],
  [
    'a price of 0 in the second unit is 0 in the first',
    'conUnitPrice',
    { ...stored, conUnitPrice: '0', quantity: '5.0000', unitPrice: '6.0000' },
    { changes: { unitPrice: '0.0000' }, hiddenColumns: 0, requests: 0 },
  ],
  [
    'while the quantity is empty nothing is converted',
    'conQuantity',
    { ...stored, conQuantity: '', quantity: '5.0000' },
    { changes: {}, hiddenColumns: 0, requests: 0 },
  ],
])('%s', async (_, changed, line, expected) => {
  expect(await changesAfter(changed, line)).toEqual(expected)
})

test.each([
  ['出库数量/0', '计算失败'],
  ['重量*2', '没有找到列名“重量”'],
])('the formula %s changes nothing, and the user reads “%s”', async (text, message) => {
  // The formula is in the line before the copy is taken, so it is no change itself. As the changed
  // column is `formula`, no remembered one replaces it.
  expect((await changesAfter('formula', { ...stored, formula: text, quantity: 1 })).changes).toEqual({})
  expect(toast).toHaveBeenCalledWith(message)
})

test('a user who has chosen the latest price gets the last one of the same goods', async () => {
  // The last price is asked for only while `conUnitPrice` is empty. With the found 2 the
  // conversion gives 2 * 10 / 5 = 4.
  const line = { ...stored, conUnitPrice: '', ...atLatestPrice }
  const { changes } = await changesAfter('conUnit', line, remembered('出库数量/2', { unitPrice: 4, conUnitPrice: 2 }))
  expect(changes).toEqual({ conUnitPrice: 2, quantity: '5.0000', unitPrice: '4.0000' })
  expect(toast).toHaveBeenCalledWith('最新单价')
})

test('an answer that comes after the user’s next change is dropped', async () => {
  const line: Doc = { ...stored }
  // The unit changes while the request is under way. The line then no longer matches the units
  // noted at the request, so the formula 1 is not filled in and nothing is converted.
  const answered = calculateFormula([0, 'calculate', line, 'conUnit'], page(), async () => {
    line.conUnit = '米'
    return [{ formula: '1' }]
  })
  await answered
  expect(line).toEqual({ ...stored, conUnit: '米' })
})
