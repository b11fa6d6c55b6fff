/*
 * Checks how picked records become lines of a form, and how those lines are divided into pages.
 * `filledLine` has to complete a line at once, while `lineToFill` leaves the quantity of goods to
 * the user; where both must agree, a test runs them on the same item. Both start from a copy of
 * the template and, apart from `productId`, fill in just the fields that it has, so the template
 * decides what a result can contain.
 */
import { expect, test } from 'vitest'
import { filledLine, lineToFill, pagesOf, shownLines } from './lines.ts'

const template = { productId: '', quantity: '', unit: '张', unitPrice: '', amount: '', remark: '' }

test.each([
  [
    'goods with a quantity',
    { selectQuantity: 2, unitPrice: 3, unit: '个' },
    { quantity: 2, unit: '个', amount: '6.0' },
  ],
  [
    'goods whose amount of 6.75 is rounded up to 6.8',
    { selectQuantity: 3, unitPrice: 2.25 },
    { quantity: 3, unit: '张', amount: '6.8' },
  ],
  ['what is still owed', { dueAmount: 120 }, { unitPrice: 120, amount: 120, quantity: '' }],
  ['a delivered line', { quantity: 4, unitPrice: 1.25 }, { quantity: 4, unitPrice: 1.25, amount: '5.0' }],
  ['a record that costs nothing', { name: '餐补' }, { quantity: '', unitPrice: '', amount: '' }],
])('the user picks several records together, and gets a complete line for %s', (_, item, line) => {
  expect(filledLine(item, { template })).toMatchObject({ ...line, productId: item })
})

test.each([
  [10, 2, 2.5, 7.5],
  [0.12, 260, 0.03, 7.8],
  [0.35, 100, 0.0875, 8.8],
  [2, 100, 0.5, 50],
  [5, '', 1.25, 7.5],
])(
  'piece work pays a quarter of the price, and at least 7.5 for a line: price %j and quantity %j give %j for a piece and %j for the line',
  (price, quantity, unitPrice, amount) => {
    const sold = { unitPrice: price, quantity }
    for (const make of [filledLine, lineToFill])
      expect(make(sold, { template, isPieceWork: true })).toMatchObject({ unitPrice, amount, quantity })
  },
)

// The 12 in the first template must not survive: amounts are computed again after the price is
// filled in, and without a quantity they give 0. A debt keeps its cents, unlike the amounts that
// `filledLine` rounds to one decimal.
test.each([
  ['0 for goods without a quantity', { amount: 12 }, { unitPrice: 2.5 }, 0],
  ['1234.56 for a debt of 1234.56', { quantity: '1' }, { dueAmount: 1234.56 }, 1234.56],
])('before the user fills in a new line, its amount is %s', (_, defaults, item, amount) => {
  expect(lineToFill(item, { template: { ...template, ...defaults } })).toMatchObject({ amount })
})

test('a line of goods that come in has their purchase price, and the goods themselves keep their sale price', () => {
  const goods = { unitPrice: 3, unit: '张' }
  const start = { template, priceOf: () => 2 }
  // The line's price comes from a copy of the goods, so `productId` still holds the record with
  // its price of 3.
  expect(lineToFill(goods, start)).toMatchObject({ unitPrice: 2, productId: goods })
  expect(filledLine({ ...goods, selectQuantity: 4 }, start)).toMatchObject({ unitPrice: 2, amount: '8.0' })
})

test('a line of a claim gets the name of the picked goods, since it shows no card of them', () => {
  const claim = { name: '', size: '', quantity: '', unit: '件', unitPrice: '', amount: '' }
  const item = { selectQuantity: 2, name: '墨盒', size: '黑', unit: '个', unitPrice: 30 }
  for (const make of [filledLine, lineToFill])
    expect(make(item, { template: claim })).toMatchObject({ name: '墨盒', size: '黑', unit: '个', productId: item })
  // With `productId` in the template, the line shows a card, so its own name stays empty even
  // though the item has one.
  expect(filledLine(item, { template: { ...template, name: '' } }).name).toBe('')
})

test('a line does not get a value from the line before', () => {
  const [first, second] = [{ selectQuantity: 2, unitPrice: 3, unit: '个' }, { dueAmount: 5 }]
  filledLine(first, { template })
  // A debt writes neither quantity nor unit, so a 2 or 个 left in a shared template would show up
  // here.
  expect(filledLine(second, { template })).toMatchObject({ quantity: '', unit: '张' })
})

test('seven lines make two pages', () => {
  const detail = Array.from({ length: 7 }, (_, at) => ({ at }))
  expect(pagesOf(detail)).toBe(2)
  // `place` counts from 0 through the whole list and not within the page: page 2 starts at 5.
  expect(shownLines({ detail }, { page: 2 } as any).map(({ place }) => place)).toEqual([5, 6])
  expect(shownLines({ detail: '' }, { page: 1 } as any)).toEqual([])
})
