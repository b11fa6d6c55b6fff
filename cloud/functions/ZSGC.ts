/** The data function: every read and write of a table, in the app's one request format. */
import type { ZsgcResult } from '#model/request.ts'
import { viewsOf } from '#cloud/access/index.ts'
import type { Call } from '#cloud/call.ts'
import { withNewest } from '#cloud/chat/items.ts'
import { datarOf } from '#cloud/datar.ts'
import { writing } from '#cloud/limits/writing.ts'
import { hurried, read, Refusal } from '#cloud/store/index.ts'
import { writeAs } from '#cloud/writes/index.ts'

const WRITES: Partial<Record<string, 'add' | 'change' | 'delete'>> = {
  TianJia: 'add',
  XiuGai: 'change',
  ShanChu: 'delete',
  MoRen: 'change',
}

export default async function ZSGC(call: Call): Promise<ZsgcResult> {
  const { db, me, body, address, network, callers, settings } = call
  const datar = datarOf(body)
  if (!Object.hasOwn(WRITES, datar.M_action)) {
    const found = await read(db, datar, viewsOf(db, me, datar, network))
    return done(datar.M_action === 'ChaXun' ? await withNewest(db, me.uid, datar.tbname, found) : found)
  }
  // a change can be used to ask, too: what it changes is told by its own fields
  if (JSON.stringify(datar.matchObj).includes('"$refersTo"')) throw new Refusal('未知的查询条件 $refersTo', 400)
  const data = await writing(call, WRITES[datar.M_action]!, (tx) =>
    writeAs({ db: hurried(tx), me, datar, address, settings }),
  )
  await callers.forgetAfter(datar, me)
  return done(Object.keys(data).length ? data : undefined)
}

const done = (data: ZsgcResult['data']): ZsgcResult => ({ code: 200, msg: '操作成功', ...(data && { data }) })
