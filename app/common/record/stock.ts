import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'

/** If a form or list finds too little in stock (`lacks`), it asks the server and compares again: more may have come. */
export async function stillLacks(fa: PageData, goods: Doc, lacks: () => boolean): Promise<boolean> {
  if (!lacks()) return false
  const matchObj = { _id: goods._id, ...ownerOf(fa) }
  const answer = rowsOf({ tbname: fa.tbname, matchObj, projectObj: { existCount: 1 }, pageSize: 1 }, { quiet: true })
  const [current] = await answer.catch(() => [])
  // without an answer the user may go on: the server checks the quantity again at the save
  if (!current) return false
  goods.existCount = current.existCount
  return lacks()
}
