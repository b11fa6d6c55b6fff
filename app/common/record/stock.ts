import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'

/**
 * Whether there is too little in stock. If the phone thinks so, it asks the server for the stock of now; without an
 * answer it lets the quantity pass, since the server checks it again at the save.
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
