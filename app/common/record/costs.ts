/** What goods cost that come in. */
import { toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { toast, waitBriefly } from '#app/kit/dialogs.ts'

export type PriceOf = (goods: Doc) => unknown

/**
 * Resolves with which price a new line begins: what was paid for the article last, else its purchase price, and only
 * without either what it is sold for. Nothing where the lines are no purchases.
 */
export async function costsOf(fa: PageData, goods: Doc[]): Promise<PriceOf | undefined> {
  const { quote, detail } = fa
  if (!quote.boughtIn || detail.symbols === '-') return undefined
  const paid = new Map<Doc, unknown>()
  const find = async (one: Doc) => {
    // a price for another unit is none for this one
    const matchObj = { productId: one._id, ...(one.unit && { unit: one.unit }), ...ownerOf(fa) }
    const datar = { tbname: quote.boughtIn!, matchObj, projectObj: { unitPrice: 1 }, pageSize: 1 }
    const [last] = await rowsOf(datar, true, true)
    if (last) paid.set(one, last.unitPrice)
  }
  const asked = Promise.all(goods.filter(({ _id }) => _id).map(find)).then(() => true)
  const isKnown = await waitBriefly(asked).catch(() => false)
  if (!isKnown) toast('没有查到上次的进价，请核对单价')
  // the form for goods begins with a purchase price, which most people leave as it is
  const sample = quote.tb_options?.columns.find(({ id }) => id === 'buyPrice')?.defaultVal
  const typed = ({ buyPrice }: Doc) => (toNumber(buyPrice) === toNumber(sample) ? undefined : buyPrice)
  return (one) => [paid.get(one), typed(one)].find((price) => toNumber(price) > 0) ?? one.unitPrice
}
