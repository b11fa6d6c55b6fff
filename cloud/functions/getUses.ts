/** What goes on naming records that the caller would delete; refuses where they are held by it. */
import type { Call } from '#cloud/call.ts'
import { datarOf } from '#cloud/datar.ts'
import { hurried, Refusal } from '#cloud/store/index.ts'
import { refuseHeld, usesOf } from '#cloud/writes/held.ts'

export default async function getUses({ db, me, body, address, settings }: Call) {
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const datar = datarOf({ ...body, M_action: 'ShanChu' })
  if (JSON.stringify(datar.matchObj).includes('"$refersTo"')) throw new Refusal('未知的查询条件 $refersTo', 400)
  const write = { db: hurried(db), me, datar, address, settings }
  await refuseHeld(write)
  return { uses: await usesOf(write) }
}
