/** The server asks a worker's superiors to approve his leave, loans and claims. Claims with lines need no approval. */
import { allColumns, titleOf } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import { isRecord } from '#model/posting.ts'
import { RECORD_KEY, SEEN_FIELDS, type Doc } from '#model/request.ts'
import { OVERTAKEN } from '#model/voucher.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'
import { find, findOne, insert, lockRows, Refusal, update } from '#cloud/store/index.ts'
import { contentOf } from './ordinary.ts'
import { targetsOf } from './targets.ts'
import { APPROVALS, mayApprove, PENDING } from './verdict.ts'

/** Asks the user's superiors and the founder to approve a record, and asks again when the user has corrected it. */
export async function askApproval({ db, me, address }: Asking, tbname: string, productId: string) {
  if (!allColumns(tbname).some(({ isWriter }) => isWriter)) return
  // a correction may be sent without the company's id
  const { gid, uid } = (await findOne(db, tbname, { _id: productId }))!
  // a user who corrects a colleague's record asks for nothing
  if (uid !== me.uid) return
  const position = me.positions.find((one) => one.gid === gid)
  if (!position) return
  const holders = { position: String(position.supervisorName), gid }
  const superiors = position.supervisorName
    ? await find(db, 'T_staff', holders, { fields: ['_id'], pageSize: MOST_ASKED })
    : []
  const founderUid = (await findOne(db, 'T_group', { _id: gid }))?.uid
  const request = {
    productId,
    tbname,
    type: titleOf(tbname),
    ...Object.fromEntries(['startDate', 'staff', 'images', 'files', 'remark'].map((field) => [field, ''])),
    register_date: now(),
    up_time: now(),
    register_ip: address,
    boss_ids: [...superiors.map(({ _id }) => _id), founderUid].filter(Boolean),
    uid: me.uid,
    gid,
  }
  // older apps also send this request: because of its key the server does not store it a second time
  const { ids, added } = await insert(db, APPROVALS, [{ ...request, [RECORD_KEY]: productId }])
  if (!added) await update(db, APPROVALS, { _id: ids[0] }, { ...request, audit: '', cause: '' })
}

/** When a user changes what he asks for, his superiors have to answer again. */
export const reopenRequests: Writer = async (write, writeAsUsual) => {
  const { db, me, datar } = write
  if (!requestFields(datar.tbname).length) return writeAsUsual(write)
  const ownRequests = await lockRows(db, datar.tbname, { $and: [await targetsOf(write), { uid: me.uid }] })
  const reply = await writeAsUsual(write)
  const reopened = await reopen(write, datar.tbname, ownRequests)
  // by this reply the user's form and list learn that his superiors have to decide again
  return reopened && ownRequests.length === 1 ? { ...reply, data: [{ ...reply.data?.[0], ...reopened }] } : reply
}

/** A request that now asks for something else waits for an answer again, unless its user may answer it himself. */
export async function reopen({ db, me }: Pick<Write, 'db' | 'me'>, tbname: string, earlierRecords: Doc[]) {
  const fields = requestFields(tbname)
  let reopened: Doc | undefined
  for (const { _id, uid, gid, ...earlier } of fields.length ? earlierRecords : []) {
    if (uid !== me.uid || mayApprove(me, gid)) continue
    const current = await findOne(db, tbname, { _id })
    if (!current || fields.every((field) => textOf(earlier[field]) === textOf(current[field]))) continue
    reopened = { audit: PENDING }
    await update(db, tbname, { _id }, reopened)
    await update(db, APPROVALS, { productId: _id, gid }, { ...UNANSWERED, up_time: now() })
  }
  return reopened
}

/** A worker may have changed his loan while his superior was reading it: the superior's answer is then not stored. */
export const refuseOutdatedAnswer: Writer = async (write, writeAsUsual) => {
  const { db, datar } = write
  const seen: unknown = contentOf(datar.contentObj)[SEEN_FIELDS]?.productId
  if (!isRecord(seen)) return writeAsUsual(write)
  // If the worker changes his loan now, his change has to wait until the superior's answer is stored. Then the change
  // clears that answer.
  for (const { tbname, productId, gid } of await lockRows(db, datar.tbname, await targetsOf(write))) {
    const fields = requestFields(tbname).filter((field) => field in seen)
    const current = fields.length && (await findOne(db, tbname, { _id: productId, gid }))
    if (current && fields.some((field) => textOf(seen[field]) !== textOf(current[field])))
      throw new Refusal(OVERTAKEN, 409, [productId])
  }
  return writeAsUsual(write)
}

const UNANSWERED = { audit: '', cause: '', staff: '', startDate: '' }

/** The fields that say who asks for what: the columns in front of `audit`, without texts that the form fills in. */
function requestFields(tbname: string) {
  const columns = allColumns(tbname)
  const writer = columns.find(({ isWriter }) => isWriter)
  const above = columns.slice(
    0,
    columns.findIndex(({ id }) => id === 'audit'),
  )
  const typedColumns = above.filter(({ type, readOnly }) => type === 'number' || !readOnly)
  return writer ? [`${writer.id}_fid`, ...typedColumns.map(({ id }) => id)] : []
}

const textOf = (value: unknown) => (value && typeof value === 'object' ? JSON.stringify(value) : String(value ?? ''))

type Asking = Pick<Write, 'db' | 'me' | 'address'>

const MOST_ASKED = 20
