import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'

/** Whether there is too little in stock: by what the phone knows, and if so, by what the server knows. */
export async function stillLacks(fa: PageData, goods: Doc, lacks: () => boolean): Promise<boolean> {
  if (!lacks()) return false
  const matchObj = { _id: goods._id, ...ownerOf(fa) }
  const asked = rowsOf({ tbname: fa.tbname, matchObj, projectObj: { existCount: 1 }, pageSize: 1 }, { quiet: true })
  const [known] = await asked.catch(() => [])
  // the server checks the quantity again at the save
  if (!known) return false
  goods.existCount = known.existCount
  return lacks()
}
