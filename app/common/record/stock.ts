import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'

/**
 * Whether there is too little in stock. If `lacks` says so of the stock that the phone knows, the server is asked for
 * the newest; without an answer the quantity passes, since the server checks it again at the save.
 */
export async function stillLacks(fa: PageData, goods: Doc, lacks: () => boolean): Promise<boolean> {
  if (!lacks()) return false
  const matchObj = { _id: goods._id, ...ownerOf(fa) }
  const asked = rowsOf({ tbname: fa.tbname, matchObj, projectObj: { existCount: 1 }, pageSize: 1 }, true)
  const [known] = await asked.catch(() => [])
  if (!known) return false
  goods.existCount = known.existCount
  return lacks()
}
