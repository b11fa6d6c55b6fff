/** The data function: every read and write of a table, in the app's one request format. */
import type { ZsgcResult } from '#model/request.ts'
import { viewsOf } from '#cloud/access/index.ts'
import type { Call } from '#cloud/call.ts'
import { withNewest } from '#cloud/chat/items.ts'
import { datarOf } from '#cloud/datar.ts'
import { hurried, read, Refusal } from '#cloud/store/index.ts'
import { writeAs } from '#cloud/writes/index.ts'

const WRITES = ['TianJia', 'XiuGai', 'ShanChu', 'MoRen']

export default async function ZSGC({ db, me, body, address, network, callers, settings }: Call): Promise<ZsgcResult> {
  const datar = datarOf(body)
  if (!WRITES.includes(datar.M_action)) {
    const found = await read(db, datar, viewsOf(db, me, datar, network))
    return done(datar.M_action === 'ChaXun' ? await withNewest(db, me.uid, datar.tbname, found) : found)
  }
  // a change can be used to ask, too: what it changes is told by its own fields
  if (JSON.stringify(datar.matchObj).includes('"$refersTo"')) throw new Refusal('未知的查询条件 $refersTo', 400)
  const data = await db.transaction((tx) => writeAs({ db: hurried(tx), me, datar, address, settings }))
  await callers.forgetAfter(datar, me)
  return done(Object.keys(data).length ? data : undefined)
}

const done = (data: ZsgcResult['data']): ZsgcResult => ({ code: 200, msg: '操作成功', ...(data && { data }) })
