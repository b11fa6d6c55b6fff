/** Leave, a loan or a claim waits for somebody's yes: he is asked in the transaction that stores it. */
import { allColumns, titleOf } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import { RECORD_KEY } from '#model/request.ts'
import type { Write } from '#cloud/caller/writer.ts'
import { find, findOne, insert, update } from '#cloud/store/index.ts'
import { ANSWERS } from './verdict.ts'

/**
 * Asks the writer's superiors and the company's founder. A record has one request, which is open again once its writer
 * has corrected it.
 */
export async function askApproval({ db, me, address }: Asking, tbname: string, productId: string) {
  if (!allColumns(tbname).some(({ isWriter }) => isWriter)) return
  // a correction need not say whose the record is
  const { gid, uid } = (await findOne(db, tbname, { _id: productId }))!
  // whoever changes another's record asks nothing for himself
  if (uid !== me.uid) return
  const position = me.positions.find((one) => one.gid === gid)
  if (!position) return
  const holders = { position: String(position.supervisorName), gid }
  const superiors = position.supervisorName
    ? await find(db, 'T_staff', holders, { fields: ['_id'], pageSize: MOST_ASKED })
    : []
  const founder = (await findOne(db, 'T_group', { _id: gid }))?.uid
  const request = {
    productId,
    tbname,
    type: titleOf(tbname),
    ...Object.fromEntries(['startDate', 'staff', 'images', 'files', 'remark'].map((field) => [field, ''])),
    register_date: now(),
    up_time: now(),
    register_ip: address,
    boss_ids: [...superiors.map(({ _id }) => _id), founder].filter(Boolean),
    uid: me.uid,
    gid,
  }
  // apps that were opened before this was done here send their own request under the same key
  const { ids, added } = await insert(db, ANSWERS, [{ ...request, [RECORD_KEY]: productId }])
  if (!added) await update(db, ANSWERS, { _id: ids[0] }, { ...request, audit: '', cause: '' })
}

type Asking = Pick<Write, 'db' | 'me' | 'address'>

const MOST_ASKED = 20
