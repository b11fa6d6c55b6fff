/** What follows from a record that is stored, whenever its form hears of it. */
import { toNumber } from '#model/amount.ts'
import { hasQuantities } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { radioDefault } from '#app/common/page/columns.ts'
import { toast } from '#app/kit/dialogs.ts'

/** Resolves false when it has to be saved again: another record is still the default beside this one. */
export async function conclude(fa: PageData, record: Doc): Promise<boolean> {
  const isOnlyDefault = await radioDefault(fa, record).then(
    () => true,
    () => false,
  )
  if (isOnlyDefault) tellSaved(fa, record)
  else toast('已保存，但原来的默认项没有取消，请再保存一次')
  return isOnlyDefault
}

/** A delivery may be entered before its goods, and goods before they are counted: whoever has forgotten it hears it. */
export function tellSaved({ detail, quote }: PageData, { detail: lines }: Doc) {
  toast('操作已完成！')
  if (detail?.symbols && quote?.cardNumBoxshow && !lines?.length) toast('没有商品')
  if (!Array.isArray(lines) || !hasQuantities(detail?.tb_options?.columns ?? [])) return
  const uncounted = lines.flatMap(({ quantity }, at) => (toNumber(quantity) ? [] : at + 1))
  if (uncounted.length) toast(`第${uncounted.join('、')}项没有数量`)
}
