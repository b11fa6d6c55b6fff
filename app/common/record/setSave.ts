/** Saves a record. A phone that gets no answer asks the server, by the key of the save, whether it is stored. */
import { toRaw } from 'vue'
import { GENERATED_KEY, numberingOf } from '#model/numbers.ts'
import { refusalOf } from '#model/posting.ts'
import { lateSaveKeys, CORRECTS_KEY, NOT_STORED, type Doc, type ZsgcResult } from '#model/request.ts'
import { bringUpToDate, OVERTAKEN, prepareSave, type Saved } from '#model/voucher.ts'
import { call, CloudError, isRefused } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/new-key.ts'
import { askTwice } from '#app/kit/ask-twice.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { companyOf } from '#app/common/data/owner.ts'
import { radioDefault } from '#app/common/record/default-mark.ts'
import { failureOf, GONE, MAYBE_STORED, NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { request } from '#app/common/request/request.ts'
import { columnsOf } from './columns.ts'
import { eraseVoucher } from './erase.ts'
import { isTyped, type Form } from './record.ts'

/**
 * Saves or deletes a record with its lines, stock and balances: all of it or nothing. Returns its id, or nothing if
 * the server refuses. Throws if no answer comes: then it is safe to save again.
 */
export async function setSave(
  fa: PageData,
  record: Doc,
  mode: 'edit' | 'delete' = 'edit',
  generated: Doc = {},
  onOvertaken?: OnOvertaken,
): Promise<string | undefined> {
  const form = toRaw(record)
  if (recordsBeingSaved.has(form)) return undefined
  recordsBeingSaved.add(form)
  try {
    return await (mode === 'delete' ? eraseVoucher(fa, record) : saveVoucher(fa, record, generated, onOvertaken))
  } finally {
    recordsBeingSaved.delete(form)
  }
}

const recordsBeingSaved = new WeakSet<object>()

/** Called with the record's id if a colleague has saved it since it was loaded. */
type OnOvertaken = (_id: string) => unknown

async function saveVoucher(fa: PageData, record: Doc, generated: Doc, onOvertaken?: OnOvertaken) {
  const { columns = [] } = fa.tb_options ?? {}
  const lineColumns = fa.detail?.tb_options?.columns ?? []
  const refusal = refusalOf(record, { columns, lineColumns, withoutPartner: fa.withoutPartner })
  if (refusal) return void toast(refusal)

  // the server replaces numbers that the form has made, if a colleague's record has them by now
  if (!record._id) record[GENERATED_KEY] = Object.keys(generated).filter((id) => record[id] === generated[id])
  // an unanswered save is sent again unchanged: the server then gives its first answer
  let payload = unansweredSave(record)?.payload ?? {
    tbname: fa.tbname,
    gid: companyOf(fa),
    ...prepareSave(record, newKey),
  }
  const askUser = async ({ message, agree = [] }: CloudError) => {
    if (message === OVERTAKEN) return void (onOvertaken ? await onOvertaken(agree[0]!) : toast(message))
    if (!(await modal({ title: '提示', content: message }))) return undefined
    return (payload = { ...payload, agreed: [...(payload.agreed ?? []), ...agree] })
  }
  return (await sendSave(fa, record, 'setSave', payload, askUser))?.id
}

interface SentSave {
  name: 'setSave' | 'ZSGC'
  payload: Doc
  form: Doc
}

/** The record's field that holds its last save until the server has answered. */
export const SENT_KEY = 'form_sent'

export const unansweredSave = (record: Doc): SentSave | undefined => record[SENT_KEY]

/** Sends a save. If the server has a question first, `askUser` returns what to send next, or `undefined` to cancel. */
export async function sendSave(
  fa: PageData,
  record: Doc,
  name: SentSave['name'],
  payload: Doc,
  askUser?: (question: CloudError) => Promise<Doc | undefined>,
): Promise<Saved | undefined> {
  const { [SENT_KEY]: lastSave, ...form } = deepCopy(record)
  record[SENT_KEY] = { name, payload, form }
  if (!(await request())) {
    record[SENT_KEY] = lastSave
    toast(NOT_STORED)
    throw NOTHING_TO_TELL
  }
  let saved: Saved
  try {
    saved = await getAnswer(record)
  } catch (reason) {
    const error = reason as CloudError
    const isRefusal = isRefused(error.status)
    if (isRefusal && error.agree && askUser) {
      const next = await askUser(error)
      return next && sendSave(fa, record, name, next, askUser)
    }
    toast(failureOf(fa.tbname, error, MAYBE_STORED))
    if (isRefusal) return undefined
    throw NOTHING_TO_TELL
  }
  if (!saved.id) return void toast(`记录未保存！\n${GONE}`)
  await applyAnswer(fa, record, form, saved)
  return saved
}

export interface LateAnswer {
  stored: Doc
  /** The user has typed more since that save, or added a picture that is still being uploaded. */
  isChanged: boolean
}

/**
 * If the answer to the record's last save got lost, asks the server whether that save is stored. Returns nothing if the
 * save is not stored, or if no answer got lost.
 */
export async function askForLastSave(
  form: Form & { runningUploads?: number },
  record: Doc,
): Promise<LateAnswer | undefined> {
  const lastSave = unansweredSave(record)
  if (!lastSave) return undefined
  // the server answers only the user who has sent the save
  if (!(await request(true))) throw NOTHING_TO_TELL
  const saved = await getAnswer(record, true).catch((reason) => {
    if (unansweredSave(record)) throw reason
  })
  if (!saved) return undefined
  const { fa } = form
  const { payload, form: stored } = lastSave
  await applyAnswer(fa, record, stored, saved)
  bringUpToDate(stored, stored, saved)
  record[CORRECTS_KEY] = [...lateSaveKeys(record), payload.saveKey]
  const isChanged = Boolean(form.runningUploads) || isTyped(form, record, stored)
  // If the stored record is the new default, the old default loses its mark now. `afterSave` would do that only after
  // the user's next save.
  if (isChanged) await radioDefault(fa, stored).catch(() => {})
  return { stored, isChanged }
}

/** Sends the record's save, or with `onlyAsks` asks for the answer that got lost. */
async function getAnswer(record: Doc, onlyAsks = false): Promise<Saved> {
  const { name, payload, form } = unansweredSave(record)!
  try {
    const answer = await (onlyAsks ? askTwice(() => call(name, { ...payload, asks: true })) : call(name, payload))
    delete record[SENT_KEY]
    return name === 'setSave' ? answer : savedWithoutLines(form, answer)
  } catch (error) {
    const { status, message } = error as CloudError
    // When the app asks whether a save is stored, status 410 means that it is not. After any other refusal the app has
    // to ask again.
    const isSure = onlyAsks ? status === 410 : isRefused(status)
    if (isSure) {
      delete record[SENT_KEY]
      throw error
    }
    if (onlyAsks) throw new CloudError(message, 0)
    return getAnswer(record, true)
  }
}

/** Makes the answer of `ZSGC` look like that of `setSave`. The id is empty if the server has not found the record. */
function savedWithoutLines({ _id }: Doc, { data = {} }: ZsgcResult): Saved {
  const { id = data.updated ? _id : '', data: [record = {}] = [] } = data
  return { id, record, lines: [], messages: [] }
}

/** Brings the record up to date, and tells the user what else has happened; `sent` is the record as it was sent. */
async function applyAnswer(fa: PageData, record: Doc, sent: Doc, saved: Saved) {
  bringUpToDate(record, sent, saved)
  if (saved.messages.length) toast(saved.messages.join('\n'))
  // the user may have noted the old number on paper, so the app tells him the new one
  const changes = columnsOf(fa)
    .filter((column) => numberingOf(column) && sent[column.id] && column.id in saved.record)
    .map(({ id, title }) => `${title} ${sent[id]} 已被使用，改为 ${saved.record[id]}`)
  if (changes.length) await modal({ title: '提示', content: changes.join('\n'), showCancel: false })
}
