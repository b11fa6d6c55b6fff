import { placeOf, sharedPart } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import { read, Refusal } from '#cloud/store/index.ts'
import { viewsOf } from '#cloud/access/index.ts'
import { ofSharingCompany } from '#cloud/access/rules/visit.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'

const WEEK = 7 * 24 * 3600_000

/** The sums that a user shares are stored in the share itself, as `rows`. So their number has a bound. */
const MOST_ROWS = 500

/** A user shares records that he may see himself, or sums that his phone sends. The server ends the link in a week. */
export const share: Writer = async (write, writeAsUsual) => {
  const { me, datar } = write
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const content = Array.isArray(datar.contentObj) ? {} : { ...datar.contentObj }
  const tbname = String(content.tbname ?? '').trim()
  if (!placeOf(tbname)) throw new Refusal(`没有数据表：${tbname}`, 400)
  if ([content.rows ?? []].flat().length > MOST_ROWS) throw new Refusal(`一次最多分享${MOST_ROWS}条汇总`, 413)
  const dataIds = [...new Set([content.dataIds].flat())].filter((id) => typeof id === 'string' && id !== '')
  if (!dataIds.length) throw new Refusal('没有选中数据', 400)
  const rows = content.rows && [content.rows].flat().map((row) => sharedPart(tbname, { ...row }))
  const record = { ...content, ...(rows && { rows }), tbname, dataIds, endDate: now() + WEEK }
  const sharedRecords = { _id: { $in: dataIds }, ...ofSharingCompany(tbname, content) }
  if (!content.rows && (await countVisible(write, tbname, sharedRecords)) < dataIds.length)
    throw new Refusal('有数据已被删除，或没有权限查看')
  return writeAsUsual({ ...write, datar: { ...datar, contentObj: record } })
}

/** Counts the records that the user sees by his own rights, and not by a colleague's link. */
async function countVisible({ db, me }: Write, tbname: string, matchObj: object): Promise<number> {
  const datar = { tbname, M_action: 'ChaXunCount' as const, matchObj: { ...matchObj } }
  return (await read(db, datar, viewsOf(db, { ...me, share: undefined }, datar))).total ?? 0
}
