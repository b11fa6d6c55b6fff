/*
 * Checks where the price on a purchase line comes from: the last price paid, or the article's own
 * purchase price if there is none or the server fails. The request and the dialogs are mocked, so
 * each test decides through `rowsOf` what the server answers and reads from `toast` what the user
 * is told.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { toast } from '#app/kit/dialogs.ts'
import { rowsOf } from '#app/common/request/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { pricesIfPurchase } from './purchase-prices.ts'

vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn(), waitBriefly: (work: unknown) => work }))

const purchase = { mainID: 'gid', gid: 'ours', quote: { purchasesIn: 'T_inDetail' }, detail: { symbols: '+' } }
/**
 * The purchase price and the sale price differ, so a result of 2 shows that the sale price was not
 * used.
 */
const goods = Array.from({ length: 30 }, (_, n) => ({ _id: `g${n}`, unit: '张', buyPrice: 2, unitPrice: 3 }))
const prices = async () => goods.map((await pricesIfPurchase(purchase as PageData, goods))!)

// `void` matters: the reset returns the mock, itself a function, and Vitest would call a returned
// function as cleanup. `toast` is not reset here, so the test that expects no message comes first.
beforeEach(() => void vi.mocked(rowsOf).mockReset())

test('the last prices of thirty articles take one request; prices of 0 or for another unit do not count', async () => {
  const paid = (productId: string, unit: string, unitPrice: unknown) => ({ _id: { productId, unit }, unitPrice })
  vi.mocked(rowsOf).mockResolvedValue([paid('g1', '吨', 6000), paid('g1', '张', 1.8), paid('g2', '张', 0)])
  expect(await prices()).toEqual(goods.map(({ _id }) => (_id === 'g1' ? 1.8 : 2)))
  expect(rowsOf).toHaveBeenCalledOnce()
  expect(toast).not.toHaveBeenCalled()
})

test.each([
  ['cannot be reached', () => Promise.reject(false)],
  ['does not answer', () => new Promise<never>(() => {})],
])(
  'when the server %s, each line gets the purchase price from the article’s record, and the user is told to check it',
  async (_, answer) => {
    // The clock is replaced before the request begins, so that the wait of 8 seconds runs on it;
    // advancing by 10 seconds then ends the wait at once.
    vi.useFakeTimers()
    vi.mocked(rowsOf).mockImplementation(answer)
    const begun = prices()
    await vi.advanceTimersByTimeAsync(10_000)
    vi.useRealTimers()
    expect(new Set(await begun)).toEqual(new Set([2]))
    expect(toast).toHaveBeenLastCalledWith('没有查到上次的进价，请核对单价')
  },
)
