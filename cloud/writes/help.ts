import { placeOf } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import { applyHelp, defaultHelp } from '#model/help.ts'
import type { HelpChange, HelpLine } from '#model/help.ts'
import { ALL_COMPANIES, type Doc } from '#model/request.ts'
import { findOne, insert, lockRows, Refusal, update } from '#cloud/store/index.ts'
import type { Writer } from '#cloud/caller/writer.ts'

const TABLE = 'T_helpInfo'

/** Signed-in users may change the help text of a table, except lines that the administrator has locked. */
export const saveHelp: Writer = async ({ db, me, datar }) => {
  const sent = (datar.contentObj ?? {}) as Doc
  const tbname = [datar.matchObj?.tbname, sent.tbname].find((one) => typeof one === 'string') ?? ''
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  if (!placeOf(tbname)) throw new Refusal(`没有数据表：${tbname}`, 400)
  refuseLong(sent.changes ?? {})
  const found = await findOne(db, TABLE, { tbname, gid: ALL_COMPANIES })
  const [stored] = found ? await lockRows(db, TABLE, [found._id]) : []
  const storedHelp: Record<string, HelpLine[]> = stored?.helpInfo ?? {}
  const changed = Object.entries(sent.changes ?? {}).map(([kind, changes]) => [
    kind,
    applyHelp(
      Object.hasOwn(storedHelp, kind) ? storedHelp[kind]! : defaultHelp(kind),
      changesOf(changes),
      me.isAdministrator,
    ),
  ])
  const content = {
    helpInfo: { ...storedHelp, ...Object.fromEntries(changed) },
    cnTbname: String(sent.cnTbname ?? stored?.cnTbname ?? ''),
    uid: me.uid,
    nickname: String(sent.nickname ?? ''),
    up_time: now(),
  }
  refuseLong(content)
  if (stored) return { id: stored._id, updated: await update(db, TABLE, { _id: stored._id }, content) }
  const { ids } = await insert(db, TABLE, [
    // The id is fixed. If two users write a table's first help text at the same moment, the server refuses one text.
    { _id: `help ${tbname}`, ...content, tbname, gid: ALL_COMPANIES, register_date: now() },
  ])
  return { id: ids[0], updated: 1 }
}

/** Long texts are refused, since a user who opens the help of one page loads the texts for all pages of the table. */
function refuseLong(content: object) {
  if (JSON.stringify(content).length > 100_000) throw new Refusal('内容过长', 413)
}

const MOST_CHANGES = 500
const isText = (value: unknown) => value === undefined || typeof value === 'string'

const changesOf = (sent: unknown): HelpChange[] => {
  const changes = Array.isArray(sent) ? sent : []
  const isSound = changes.length <= MOST_CHANGES && changes.every((one) => one && isText(one.was) && isText(one.text))
  if (!isSound) throw new Refusal('内容有误', 400)
  return changes.map(({ was, text, show, disabled }) => ({
    was,
    text,
    show: show !== false,
    disabled: disabled === true,
  }))
}
