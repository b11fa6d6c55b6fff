/** A form whose answer got lost sends its save once more, and only asks with it. */
import { NOT_STORED, type Datar, type Doc } from '#model/request.ts'
import type { Call } from '#cloud/call.ts'
import type { Writer } from '#cloud/caller/writer.ts'
import { limitedWrite } from '#cloud/limits/daily-writes.ts'
import { claimKeys, releaseKey, saveKeyOf, Refusal, recordSavedWith, type Database } from '#cloud/store/index.ts'
import { addedAs } from './ordinary.ts'

/**
 * Runs a save. One that only asks gets the first answer: `work` is told which record that was about. Where there is none
 * it is refused, and by then nothing will ever be stored under its key.
 */
export async function saveOrAnswer<T>(
  call: Call,
  what: 'add' | 'change' | 'delete',
  tbname: string,
  work: (tx: Database, stored?: string) => Promise<T>,
): Promise<T> {
  const { me, body } = call
  if (!body.asks) return limitedWrite(call, what, work)
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  // what is asked about stores its key, also of a deletion
  const answer = await limitedWrite(call, 'change', async (tx) => {
    const _id = await recordSavedWith(tx, tbname, saveKeyOf(me, String(body.saveKey)))
    return _id ? { of: await work(tx, _id) } : undefined
  })
  if (!answer) throw new Refusal(NOT_STORED, 410)
  return answer.of
}

/** The same whatever has become of the record since. */
export const firstAnswer = async (db: Database, { tbname, M_action, contentObj }: Datar, _id: string) =>
  M_action === 'XiuGai' ? { updated: 1 } : addedAs(db, tbname, _id, contentObj as Doc)

/** A change that was made already is not made again: others may have changed the record since. */
export const changeOnce: Writer = async (write, ordinarily) => {
  const { db, me, datar } = write
  const { tbname, matchObj, saveKey } = datar
  const _id = matchObj?._id
  if (typeof _id !== 'string' || !_id || typeof saveKey !== 'string') return ordinarily(write)
  const key = saveKeyOf(me, saveKey)
  if (!(await claimKeys(db, tbname, new Map([[key, _id]]))).get(key)!.isNew) return { updated: 1 }
  const reply = await ordinarily(write)
  // by its key a record answers its sender: nobody gets one for a record that he may not change
  if (!reply.updated) await releaseKey(db, tbname, key)
  return reply
}
