import { toNumber } from '#model/amount.ts'
import { hasQuantities } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { radioDefault } from '#app/common/record/default-mark.ts'
import { toast } from '#app/kit/dialogs.ts'

/**
 * Tells the user that his record is saved. If it is the new default, the old default loses its mark first.
 * Returns false if the old default still has its mark. The form then stays open, so that the user can save again.
 */
export async function afterSave(fa: PageData, record: Doc): Promise<boolean> {
  const isOnlyDefault = await radioDefault(fa, record).then(
    () => true,
    () => false,
  )
  if (isOnlyDefault) tellSaved(fa, record)
  else toast('已保存，但原来的默认项没有取消，请再保存一次')
  return isOnlyDefault
}

/** Tells the user that his record is saved. Also tells him if a delivery has no goods, or if a line has no quantity. */
export function tellSaved({ detail, quote }: PageData, { detail: lines }: Doc) {
  toast('操作已完成！')
  const takesGoods = detail?.symbols && quote?.cardNumBoxshow
  if (takesGoods && !lines?.length) toast('没有商品')
  if (!Array.isArray(lines) || !hasQuantities(detail?.tb_options?.columns ?? [])) return
  const placesWithoutQuantity = lines.flatMap(({ quantity }, at) => (toNumber(quantity) ? [] : at + 1))
  if (placesWithoutQuantity.length) toast(`第${placesWithoutQuantity.join('、')}项没有数量`)
}
