/** Has a voucher saved or deleted on the back end: the record, its lines and what they move, all of it or nothing. */
import { toRaw } from 'vue'
import { GENERATED_KEY } from '#model/numbers.ts'
import { refusalOf } from '#model/posting.ts'
import { NOT_STORED, type Doc } from '#model/request.ts'
import { OVERTAKEN, prepareSave, type Saved } from '#model/voucher.ts'
import { call, CloudError, isRefused } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/key.ts'
import type { PageData } from '#app/common/data/com.ts'
import { companyOf } from '#app/common/data/owner.ts'
import { failureOf, MAYBE_DELETED, MAYBE_STORED } from '#app/common/request/failure.ts'
import { request } from '#app/common/request/request.ts'
import { answerTo, begin, openSave } from '#app/common/request/sent.ts'
import { hear } from './heard.ts'

const underWay = new WeakSet<object>()

/**
 * Resolves the record's id; nothing when it was refused, of which the user has been told. Rejects with false when the
 * call fails: whether the record is stored is open then, and saving it again is safe. `generated` are the numbers that
 * the form has made, by field; `overtaken` hears that somebody else has stored the record since, and which it is where the
 * form has forgotten its save.
 */
export async function setSave(
  fa: PageData,
  record: Doc,
  mode: 'edit' | 'delete' = 'edit',
  generated: Doc = {},
  overtaken?: Overtaken,
): Promise<string | undefined> {
  const form = toRaw(record)
  if (underWay.has(form)) return undefined
  underWay.add(form)
  try {
    if (mode !== 'delete') return await save(fa, record, generated, overtaken)
    const payload = { ...placeOf(fa), mode, record: { _id: record._id } }
    return (await ask<{ id: string }>(fa, () => call('setSave', payload, true)))?.id
  } finally {
    underWay.delete(form)
  }
}

const placeOf = (fa: PageData) => ({ tbname: fa.tbname, gid: companyOf(fa) })

type Overtaken = (_id?: string) => unknown

async function save(fa: PageData, record: Doc, generated: Doc, overtaken?: Overtaken) {
  const { columns = [] } = fa.tb_options ?? {}
  const lineColumns = fa.detail?.tb_options?.columns ?? []
  const refusal = refusalOf(record, { columns, lineColumns, withoutPartner: fa.withoutPartner })
  if (refusal) return void toast(refusal)

  if (!record._id) record[GENERATED_KEY] = Object.keys(generated).filter((id) => record[id] === generated[id])
  // whoever confirms once more what nobody has answered sends the same again
  const payload = openSave(record)?.payload ?? { ...placeOf(fa), ...prepareSave(record, newKey) }
  const anew = (agreed: string[]) => begin(record, 'setSave', { ...payload, agreed })
  const { form, undo } = anew([])
  const send = (agreed: string[]) => (agreed.length && anew(agreed), answerTo<Saved>(record))
  const saved = await ask(fa, send, undo, overtaken)
  if (saved) await hear(columns, record, form, saved)
  return saved?.id
}

/** Resolves nothing when the back end refuses. Of a save it can be said that it was not sent. */
async function ask<Answer>(
  fa: PageData,
  send: (agreed: string[]) => Promise<Answer>,
  unsent?: () => void,
  overtaken?: Overtaken,
  agreed: string[] = [],
): Promise<Answer | undefined> {
  if (!(await request())) {
    unsent?.()
    if (unsent) toast(NOT_STORED)
    throw false
  }
  try {
    return await send(agreed)
  } catch (error) {
    const isRefusal = error instanceof CloudError && isRefused(error.status)
    const isOvertaken = isRefusal && error.message === OVERTAKEN
    if (isOvertaken && overtaken) return void (await overtaken(error.agree?.[0]))
    if (isRefusal && error.agree && !isOvertaken) {
      if (!(await modal({ title: '提示', content: error.message }))) return undefined
      return ask(fa, send, unsent, overtaken, [...agreed, ...error.agree])
    }
    toast(failureOf(fa.tbname, error as CloudError, unsent ? MAYBE_STORED : MAYBE_DELETED))
    if (isRefusal) return undefined
    throw false
  }
}
