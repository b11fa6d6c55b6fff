/** How records are added (TianJia), changed (XiuGai), deleted (ShanChu) and made the default (MoRen). */
import { allColumns, placesOf } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import { GENERATED_KEY, numberingOf } from '#model/numbers.ts'
import { CORRECTS_KEY, RECORD_KEY, SEEN_FIELDS, type Doc, type Filter, type ZsgcData } from '#model/request.ts'
import { decidersOf } from '#model/rights.ts'
import { viewsOf } from '#cloud/access/index.ts'
import { companyOf, owner, type Answer, type Ask, type Policy } from '#cloud/access/rules/policy.ts'
import { withoutForeignFiles } from '#cloud/files/foreign-files.ts'
import { BY_POSTING, madeAt, SET_BY_SERVER, refuseLongTexts } from '#cloud/posting/fields.ts'
import { Batch } from '#cloud/posting/free-numbers.ts'
import { numbersFor } from '#cloud/posting/numbers.ts'
import { refuseRepeats, changesOfUnique } from '#cloud/posting/repeats.ts'
import { findOne, insert, makeDefault, Refusal, remove, update, type Database } from '#cloud/store/index.ts'
import type { Write, WriteAction } from '#cloud/caller/writer.ts'
import { askApproval } from './approval.ts'
import { withMergedLists } from './merged-lists.ts'
import { refuseOverwriting } from './overwriting.ts'
import { refuseForeignReferences, refuseForeignReferencesInChange } from './foreign-references.ts'
import { ruleToChange } from './targets.ts'
import { PENDING, withoutVerdict } from './verdict.ts'

type Ordinary = (policy: Policy, write: Write) => Promise<ZsgcData>

const NO_RIGHT = '权限不足'

export const ordinaryWrites: Record<WriteAction, Ordinary> = {
  async TianJia(policy, write) {
    const { db, me, datar, address } = write
    const { tbname, contentObj } = datar
    const records: Doc[] = []
    const contents = [contentObj].flat().map(contentOf)
    const batch = new Batch(Array.isArray(contentObj) ? contents : [])
    // When the user picks goods, the list begins with those whose stock has changed last. For new goods, the time
    // when they were added counts.
    const pickersSortBy = placesOf(tbname).find(({ data }) => data.pickersSortBy)?.data.pickersSortBy
    for (const sent of contents) {
      const content = withoutVerdict(me, { tbname, gid: sent.gid }, withoutServerFields(write, sent, ['_id']))
      const record: Doc = { ...('audit' in sent && { audit: PENDING }), ...content }
      const ask = { db, match: {}, gid: typeof record.gid === 'string' ? record.gid : '', record }
      const answer = await policy.add(me, ask)
      if (!answer) throw new Refusal(NO_RIGHT)
      await policy.check?.(me, ask)
      const stored: Doc = {
        ...record,
        uid: me.uid,
        gid: me.companies.has(ask.gid) ? ask.gid : '',
        register_ip: address,
        // an imported list brings its own dates, however old
        register_date: Array.isArray(contentObj) ? record.register_date || now() : madeAt(record.register_date),
        up_time: record.up_time || now(),
        ...valuesRequiredBy(answer),
      }
      if (pickersSortBy) stored[pickersSortBy] ||= stored.register_date
      records.push({ ...stored, ...(await numbersFor(db, tbname, stored, sent[GENERATED_KEY], batch)) })
    }
    await refuseForeignReferences(db, me, tbname, records)
    const { ids, added } = await insert(db, tbname, records)
    if (added) await refuseRepeats(db, tbname, records)
    if (Array.isArray(contentObj)) return { ids }
    // the user's superiors approve leave, loans and claims
    if (added) await askApproval(write, tbname, ids[0]!)
    return replyToNewRecord(db, tbname, ids[0]!, contents[0]!)
  },

  async XiuGai(policy, write) {
    const { db, me, datar } = write
    const { tbname, matchObj = {} } = datar
    const sent = contentOf(datar.contentObj)
    const kept = withoutServerFields(write, sent, ['_id', 'uid', 'gid', 'register_ip', RECORD_KEY])
    const content = editableOnly(policy, withoutVerdict(me, { tbname, gid: matchObj.gid }, kept))
    const ask = askOf(write, content)
    let rows = await rowsFor(await ruleToChange(write), write, ask)
    await policy.check?.(me, ask)
    if (policy.edit === owner && sent.uid === `del_${me.uid}`) {
      // the user deletes a friend: this `uid` hides the friend's record. No other `uid` is accepted
      content.uid = sent.uid
      rows = { $or: [rows], uid: me.uid }
    }
    await refuseOverwriting(write, rows)
    const merged = await withMergedLists(write, rows, content)
    await refuseForeignReferencesInChange(write, rows, merged)
    const renamed = await changesOfUnique(db, tbname, { $and: [matchObj, rows] }, content)
    const updated = await update(db, tbname, matchObj, merged, { ...(await limits(policy, write)), rows })
    if (!updated) await refuseUnwritable(write, rows)
    await refuseRepeats(db, tbname, renamed)
    return { updated }
  },

  async ShanChu(policy, write) {
    const { db, datar } = write
    const rows = await rowsFor(policy.remove, write, askOf(write))
    const view = { ...(await limits(policy, write)), rows }
    const affectedDocs = await remove(db, datar.tbname, datar.matchObj ?? {}, view)
    if (!affectedDocs) await refuseUnwritable(write, rows)
    return affectedDocs ? { affectedDocs } : {}
  },

  async MoRen(policy, write) {
    const { db, me, datar } = write
    const { tbname, matchObj = {} } = datar
    if (![matchObj.uid, matchObj.gid].some((one) => one && typeof one === 'string'))
      throw new Refusal('缺少记录的所有者', 400)
    const content = editableOnly(policy, withoutServerFields(write, contentOf(datar.contentObj), [...SET_BY_SERVER]))
    const ask = askOf(write, content)
    const rows = await rowsFor(policy.edit, write, ask)
    await policy.check?.(me, ask)
    if (Object.entries(content).some(([field, value]) => value !== 0 || !isFlag(tbname, field)))
      throw new Refusal('内容有误', 400)
    return { updated: await makeDefault(db, tbname, matchObj, content, { ...(await limits(policy, write)), rows }) }
  },
}

/** A new record's id, and its new number if a colleague has taken the one that the form has shown. */
export async function replyToNewRecord(db: Database, tbname: string, _id: string, sent: Doc): Promise<ZsgcData> {
  const generated: unknown = sent[GENERATED_KEY]
  const numberColumns = Array.isArray(generated)
    ? allColumns(tbname).filter((one) => generated.includes(one.id) && numberingOf(one))
    : []
  const stored = numberColumns.length ? await findOne(db, tbname, { _id }) : undefined
  const changedColumns = numberColumns.filter(({ id }) => stored && id in stored && stored[id] !== sent[id])
  return {
    id: _id,
    ...(changedColumns.length && { data: [Object.fromEntries(changedColumns.map(({ id }) => [id, stored![id]]))] }),
  }
}

const askOf = ({ db, datar }: Write, record: Doc = {}) => {
  const match = datar.matchObj ?? {}
  return { db, match, ...companyOf(match), record }
}

async function rowsFor(rule: Policy['edit'], { me }: Write, ask: Ask): Promise<Filter> {
  const answer = await rule(me, ask)
  if (!answer) throw new Refusal(NO_RIGHT)
  return answer === true ? {} : answer
}

/** The answer tells the user whether his filter matches a record. So a filter works only on fields that he can see. */
async function limits(policy: Policy, write: Write) {
  const view = await policy.view?.(write.me, askOf(write))
  return { shows: view?.shows, except: write.except, longest: policy.longest }
}

/** A write that changed nothing is refused if the user can see the record, but has no right to change it. */
async function refuseUnwritable({ db, me, datar: { tbname, M_action, matchObj } }: Write, rows: Filter) {
  const _id = matchObj?._id
  if (typeof _id !== 'string' || !_id) return
  const seen = await viewsOf(db, me, { tbname, M_action, matchObj: { _id } })(tbname)
  const finds = async (among: Filter) => Boolean(await findOne(db, tbname, { $and: [{ _id }, among] }))
  if (seen.rows && (await finds(seen.rows)) && !(await finds(rows))) throw new Refusal(NO_RIGHT)
}

/** If a user may add only records with certain values, such as his own id in `uid`, his new record gets them. */
const valuesRequiredBy = (answer: Answer): Doc => {
  if (typeof answer !== 'object') return {}
  return Array.isArray(answer.$or) ? answer.$or[0] : answer
}

export const contentOf = (content: unknown): Doc => {
  if (!content || typeof content !== 'object' || Array.isArray(content)) throw new Refusal('没有要保存的内容', 400)
  return content
}

/** Forms may send whole records: fields that only the server writes are left out, and not refused. */
function withoutServerFields({ datar: { tbname }, settings }: Write, content: Doc, fixed: string[]): Doc {
  const leftOut = new Set([
    ...fixed,
    ...BY_POSTING,
    GENERATED_KEY,
    SEEN_FIELDS,
    CORRECTS_KEY,
    ...(typesStock(tbname) ? [] : ['existCount']),
  ])
  const kept = withFields(content, (field) => !leftOut.has(field))
  refuseLongTexts(kept, allColumns(tbname))
  // the administrator can link to files on other servers, for example to a new package of the app
  if (placesOf(tbname).some(({ data }) => decidersOf(data) === 'administrator')) return kept
  return withoutForeignFiles(kept, allColumns(tbname), settings.avatar)
}

/** Only radio columns, and fields that no column describes, can mark the default record. Fields with ids never do. */
const isFlag = (tbname: string, field: string) =>
  !/_fids?$/.test(field) && allColumns(tbname).every(({ id, type }) => id !== field || type === 'radio')

const typesStock = (tbname: string) =>
  allColumns(tbname).some(({ id, readOnly, hidden }) => id === 'existCount' && !readOnly && !hidden)

const editableOnly = ({ editable }: Policy, content: Doc) =>
  editable ? withFields(content, (field) => editable.includes(field)) : content

function withFields(content: Doc, keeps: (field: string) => boolean): Doc {
  const fields = Object.entries(content).flatMap(([path, value]) => {
    if (path === '$push') return [[path, withFields(contentOf(value), keeps)]]
    if (path.startsWith('$')) throw new Refusal(`不支持的操作：${path}`, 400)
    return keeps(path.split('.')[0]!) ? [[path, value]] : []
  })
  return Object.fromEntries(fields)
}
