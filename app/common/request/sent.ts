/**
 * Saves of forms that are on their way. Each has a key, by which the back end tells what became of it: whoever gets no
 * answer asks, and never guesses.
 */
import { toRaw } from 'vue'
import type { Doc } from '#model/request.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { call, CloudError, isRefused } from '#app/kit/cloud.ts'
import { twice } from '#app/kit/twice.ts'

export interface Sent {
  /** The function that stores it, and what that gets. */
  name: string
  payload: Doc
  /** What stood on the form. */
  form: Doc
}

/** Those without an answer, by the records on their forms. */
const open = new WeakMap<object, Sent>()

export const openSave = (record: Doc): Sent | undefined => open.get(toRaw(record))

export function keepOpen(record: Doc, sent?: Sent) {
  if (sent) open.set(toRaw(record), sent)
  else open.delete(toRaw(record))
}

/** From now on only the back end knows whether it is stored; `undo` is for a save that was never sent. */
export function begin(record: Doc, name: string, payload: Doc) {
  const last = openSave(record)
  const form = deepCopy(toRaw(record))
  keepOpen(record, { name, payload, form })
  return { form, undo: () => keepOpen(record, last) }
}

/**
 * Sends the save that was begun, or only asks for its answer. Rejects with a refusal when nothing was stored; with
 * anything else it stays open, since then nobody could be asked.
 */
export async function answerTo<Answer>(record: Doc, asks = false): Promise<Answer> {
  const { name, payload } = openSave(record)!
  try {
    const answer = await (asks ? twice(() => call<Answer>(name, { ...payload, asks })) : call<Answer>(name, payload))
    keepOpen(record)
    return answer
  } catch (error) {
    const { status, message } = error as CloudError
    // who may not ask just now has not heard that there is nothing
    const isSure = asks ? status === 410 : isRefused(status)
    if (isSure) {
      keepOpen(record)
      throw error
    }
    if (asks) throw new CloudError(message, 0)
    return answerTo(record, true)
  }
}
