/** A save whose answer got lost: what became of it is asked before anything is said, or done, about its form. */
import { correctedBy, CORRECTS_KEY, type Doc, type ZsgcResult } from '#model/request.ts'
import { learn, type Saved } from '#model/voucher.ts'
import { radioDefault } from '#app/common/page/columns.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { hear, savedAlone } from '#app/common/record/heard.ts'
import { isTyped, type Form } from '#app/common/record/record.ts'
import { request } from '#app/common/request/request.ts'
import { answerTo, openSave } from '#app/common/request/sent.ts'
import type { How } from './storing.ts'

export interface Late {
  how: How
  /** The record as it was stored: what else was typed is a change of it. */
  stored: Doc
  /** Its user has typed something else since, or added a picture that is still on its way. */
  isChanged: boolean
}

/**
 * Brings the record up to date with its last save, if nobody has answered that. Resolves nothing when nothing is open, or
 * was stored; rejects where nobody can be asked.
 */
export async function learnLast(form: Form, record: Doc): Promise<Late | undefined> {
  const { fa } = form
  const last = openSave(record)
  if (!last) return undefined
  // somebody else who has signed in since would hear that there is nothing
  if (!(await request(true))) throw false
  const answer = await answerTo<Saved & ZsgcResult>(record, true).catch((reason) => {
    if (openSave(record)) throw reason
  })
  if (!answer) return undefined
  const { name, payload, form: stored } = last
  const saved = name === 'setSave' ? answer : savedAlone(stored, answer.data!)
  await hear(columnsOf(fa), record, stored, saved)
  learn(stored, stored, saved)
  record[CORRECTS_KEY] = [...correctedBy(record), payload.saveKey]
  // stored vouchers are saved with their lines, also those without any
  if (fa.detail?.headArr) record.detail ||= []
  const isChanged = Boolean(form.arriving) || isTyped(form, record, stored)
  // he may leave it at that
  if (isChanged) await radioDefault(fa, stored).catch(() => {})
  return { how: name === 'setSave' ? 'with lines' : 'alone', stored, isChanged }
}
