import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { findOne, insert, lockRows, Refusal, update } from '#cloud/store/index.ts'
import { mergeHelp } from './help-lines.ts'
import type { Writer } from './writer.ts'

const TABLE = 'T_helpInfo'

/** Everybody writes on the same text, one for each table: what is sent is merged into what stands there. */
export const saveHelp: Writer = async ({ db, me, datar }) => {
  const sent = (datar.contentObj ?? {}) as Doc
  const tbname = [datar.matchObj?.tbname, sent.tbname].find((one) => typeof one === 'string') ?? ''
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const found = await findOne(db, TABLE, { tbname, gid: '1' })
  const [stored] = found ? await lockRows(db, TABLE, [found._id]) : []
  const content = {
    helpInfo: mergeHelp(stored?.helpInfo, sent.helpInfo, me.isAdministrator),
    cnTbname: String(sent.cnTbname ?? stored?.cnTbname ?? ''),
    nickname: String(sent.nickname ?? ''),
    up_time: now(),
  }
  // every page asks for its text, in full
  if (JSON.stringify(content).length > 100_000) throw new Refusal('内容过长', 413)
  if (stored) return { id: stored._id, updated: await update(db, TABLE, { _id: stored._id }, content) }
  const { ids } = await insert(db, TABLE, [
    // with an id of its own making two first saves cannot both be stored
    { _id: `help ${tbname}`, ...content, tbname, gid: '1', uid: me.uid, register_date: now() },
  ])
  return { id: ids[0], updated: 1 }
}
