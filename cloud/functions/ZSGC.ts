/** The data function: every read and write of a table, in the app's one request format. */
import type { Datar, Lookup, ZsgcResult } from '#model/request.ts'
import { viewsOf, writeAs } from '#cloud/access/index.ts'
import type { Call } from '#cloud/call.ts'
import { read, Refusal } from '#cloud/store/index.ts'

const WRITES = ['TianJia', 'XiuGai', 'ShanChu', 'MoRen']

export default async function ZSGC({ db, me, body, address, callers, settings }: Call): Promise<ZsgcResult> {
  const datar = withTrimmedNames(body)
  if (!WRITES.includes(datar.M_action)) return done(await read(db, datar, viewsOf(db, me, datar)))
  const data = await db.transaction((tx) => writeAs({ db: tx, me, datar, address, settings }))
  await callers.forgetAfter(datar, me)
  return done(Object.keys(data).length ? data : undefined)
}

const done = (data: ZsgcResult['data']): ZsgcResult => ({ code: 200, msg: '操作成功', ...(data && { data }) })

/** Some tables are known to the app under a name with a blank at its end. */
function withTrimmedNames(body: Record<string, any>): Datar {
  const { tbname, matchObj, lookupObj, lookArr } = body
  if (typeof tbname !== 'string' || !tbname.trim()) throw new Refusal('缺少表名', 400)
  if (matchObj && (typeof matchObj !== 'object' || Array.isArray(matchObj))) throw new Refusal('查询条件有误', 400)
  const trimmed = (join: Lookup) => (typeof join?.from === 'string' ? { ...join, from: join.from.trim() } : join)
  return {
    ...(body as Datar),
    tbname: tbname.trim(),
    matchObj: matchObj || {},
    ...(lookupObj && { lookupObj: trimmed(lookupObj) }),
    ...(Array.isArray(lookArr) && { lookArr: lookArr.map(trimmed) }),
  }
}
