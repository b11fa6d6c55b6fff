/** The prices of goods on the lines of a purchase or a claim, before the user types one. */
import { toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { toast, waitBriefly } from '#app/kit/dialogs.ts'
import { pause } from '#app/kit/life.ts'

export type PriceOf = (goods: Doc) => unknown

/** After this time without an answer from the server the user goes on, and checks the prices himself. */
const PATIENCE = 8000

/** Returns a function for an article's price: the last one paid, else its purchase price, else its sale price. */
export async function pricesIfPurchase(fa: PageData, goods: Doc[]): Promise<PriceOf | undefined> {
  const { quote, detail } = fa
  // lines of a delivery to a customer keep the sale price
  if (!quote.purchasesIn || detail.symbols === '-') return undefined
  const lastPrices = rowsOf(
    {
      tbname: quote.purchasesIn,
      M_action: 'ChaXunFLSUM',
      matchObj: { productId: { $in: goods.flatMap(({ _id }) => _id ?? []) }, ...ownerOf(fa) },
      pushObj: { _id: { productId: '$productId', unit: '$unit' }, unitPrice: { $last: '$unitPrice' } },
    },
    { quiet: true, again: true },
  )
  const paid = await waitBriefly(Promise.race([lastPrices, pause(PATIENCE)])).catch(() => {})
  if (!paid) toast('没有查到上次的进价，请核对单价')
  // Each row has an article's last price in one unit. Newer rows come first. A price per ton is no price per sheet.
  const lastPriceOf = ({ _id, unit }: Doc) =>
    paid?.find(({ _id: of }) => of.productId === _id && (!unit || of.unit === unit))?.unitPrice
  // The form for goods fills in a sample price. Most users don't change it, so a purchase doesn't use it.
  const sample = quote.tb_options?.columns.find(({ id }) => id === 'buyPrice')?.defaultVal
  const typedPriceOf = ({ buyPrice }: Doc) => (toNumber(buyPrice) === toNumber(sample) ? undefined : buyPrice)
  return (one) => [lastPriceOf(one), typedPriceOf(one)].find((price) => toNumber(price) > 0) ?? one.unitPrice
}
