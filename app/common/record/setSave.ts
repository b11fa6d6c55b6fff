/** Has a voucher saved or deleted on the back end: the record, its lines and what they move, all of it or nothing. */
import { toRaw } from 'vue'
import { GENERATED_KEY } from '#model/numbers.ts'
import { refusalOf } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { learn, OVERTAKEN, prepareSave, type Save, type Saved } from '#model/voucher.ts'
import { call, CloudError } from '#app/kit/cloud.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/key.ts'
import type { PageData } from '#app/common/data/com.ts'
import { companyOf } from '#app/common/data/owner.ts'
import { failureOf, NOT_STORED } from '#app/common/request/failure.ts'
import { request } from '#app/common/request/request.ts'
import { tellNumbers } from './renumbered.ts'

/** The last save of a form whose answer never came. */
const unanswered = new WeakMap<object, Save>()
const underWay = new WeakSet<object>()

/** That save, for forms that outlive the app. */
export const unansweredSave = (record: Doc) => unanswered.get(toRaw(record))
export const rememberSave = (record: Doc, save: Save) => void unanswered.set(toRaw(record), save)

/**
 * Resolves the record's id; nothing when it was refused, of which the user has been told. Rejects with false when the
 * call fails: whether the record is stored is open then, and saving it again is safe. `generated` are the numbers that
 * the form has made, by field.
 */
export async function setSave(
  fa: PageData,
  record: Doc,
  mode: 'edit' | 'delete' = 'edit',
  generated: Doc = {},
  hooks: Hooks = {},
): Promise<string | undefined> {
  const form = toRaw(record)
  if (underWay.has(form)) return undefined
  underWay.add(form)
  try {
    if (mode !== 'delete') return await save(fa, record, form, generated, hooks)
    return (await ask<{ id: string }>(fa, { mode, record: { _id: record._id } }, false))?.id
  } finally {
    underWay.delete(form)
  }
}

/** What a form hears while its record is saved. */
interface Hooks {
  /** Somebody else has stored the record since. */
  overtaken?: (_id?: string) => unknown
  /** The user no longer waits for the answer. */
  left?: () => void
}

async function save(fa: PageData, record: Doc, form: object, generated: Doc, { overtaken, left }: Hooks) {
  const { columns = [] } = fa.tb_options ?? {}
  const lineColumns = fa.detail?.tb_options?.columns ?? []
  const refusal = refusalOf(record, { columns, lineColumns, withoutPartner: fa.withoutPartner })
  if (refusal) return void toast(refusal)

  const lines = [...(record.detail || [])]
  if (!record._id) record[GENERATED_KEY] = Object.keys(generated).filter((id) => record[id] === generated[id])
  const sent = prepareSave(record, newKey, unanswered.get(form))
  unanswered.set(form, sent)
  const reload = (_id?: string) => {
    // a form whose answer got lost hears here which record is its own
    record._id ||= _id
    return overtaken?.()
  }
  const saved = await ask<Saved>(fa, sent, true, { overtaken: overtaken && reload, left })
  if (!saved) return undefined
  unanswered.delete(form)

  learn(record, lines, saved)
  if (saved.messages.length) toast(saved.messages.join('\n'))
  await tellNumbers(columns, sent.record, saved.record)
  return saved.id
}

/** Resolves nothing when the back end refuses. */
async function ask<Answer>(
  fa: PageData,
  payload: object,
  isSave = true,
  hooks: Hooks = {},
): Promise<Answer | undefined> {
  const { tbname } = fa
  const { overtaken, left } = hooks
  if (!(await request())) {
    if (isSave) toast(NOT_STORED)
    throw false
  }
  try {
    return await call<Answer>('setSave', { tbname, gid: companyOf(fa), ...payload })
  } catch (error) {
    const isRefused = error instanceof CloudError && error.status >= 400 && error.status < 500
    const isOvertaken = isRefused && error.message === OVERTAKEN
    if (isOvertaken && overtaken) return void (await overtaken(error.agree?.[0]))
    if (isRefused && error.agree && !isOvertaken) {
      const agreed = { agreed: [...((payload as Partial<Save>).agreed ?? []), ...error.agree] }
      const goesOn = await modal({ title: '提示', content: error.message })
      if (!goesOn) return undefined
      return waitFor(ask<Answer>(fa, { ...payload, ...agreed }, isSave, hooks), '正在更新...', left)
    }
    toast(isRefused ? error.message : failureOf(tbname, error as CloudError, isSave))
    if (isRefused) return undefined
    throw false
  }
}
