/** Called when a user opens a company in the app: empty tables get the rows with which every company starts. */
import type { Call } from '#cloud/call.ts'
import { restoreDefaultRows } from '#cloud/start/company.ts'
import { Refusal } from '#cloud/store/index.ts'

export default async function defaultGroupData({ db, me, body }: Call) {
  const gid = String(body.gid)
  if (!me.companies.get(gid)?.worksThere) throw new Refusal('权限不足')
  await db.transaction((tx) => restoreDefaultRows(tx, gid))
  return {}
}
