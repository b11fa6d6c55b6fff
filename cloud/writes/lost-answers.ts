/** A form that got no answer to its save sends the save again, with `asks`, to learn what became of it. */
import { NOT_STORED, type Datar, type Doc } from '#model/request.ts'
import type { Call } from '#cloud/call.ts'
import type { Writer } from '#cloud/caller/writer.ts'
import { limitedWrite } from '#cloud/limits/daily-writes.ts'
import { claimKeys, releaseKey, saveKeyOf, Refusal, closeSave, type Database } from '#cloud/store/index.ts'
import { replyToNewRecord } from './ordinary.ts'

/** Runs a save. If the form only asks what became of it, `work` gets the id of the stored record. */
export async function saveOrAnswer<T>(
  call: Call,
  action: 'add' | 'change' | 'delete',
  tbname: string,
  work: (tx: Database, stored?: string) => Promise<T>,
): Promise<T> {
  const { me, body } = call
  if (!body.asks) return limitedWrite(call, action, work)
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  // the question stores the key of the save, and so counts as a change, even if it is about a deletion
  const answer = await limitedWrite(call, 'change', async (tx) => {
    const _id = await closeSave(tx, tbname, saveKeyOf(me, String(body.saveKey)))
    return _id ? { reply: await work(tx, _id) } : undefined
  })
  // the phone can rely on this answer: if the save itself still arrives, the server refuses it
  if (!answer) throw new Refusal(NOT_STORED, 410)
  return answer.reply
}

/** Answers that the save is stored, also when colleagues have changed the record since. */
export const firstAnswer = async (db: Database, { tbname, M_action, contentObj }: Datar, _id: string) =>
  M_action === 'XiuGai' ? { updated: 1 } : replyToNewRecord(db, tbname, _id, contentObj as Doc)

/** A change that is sent twice is made once: a colleague may have changed the record in between. */
export const changeOnce: Writer = async (write, writeAsUsual) => {
  const { db, me, datar } = write
  const { tbname, matchObj, saveKey } = datar
  const _id = matchObj?._id
  if (typeof _id !== 'string' || !_id || typeof saveKey !== 'string') return writeAsUsual(write)
  const key = saveKeyOf(me, saveKey)
  if (!(await claimKeys(db, tbname, new Map([[key, _id]]))).get(key)!.isNew) return { updated: 1 }
  const reply = await writeAsUsual(write)
  // Perhaps the user has no right to this record. If the key stayed, he could use it to read the record.
  if (!reply.updated) await releaseKey(db, tbname, key)
  return reply
}
