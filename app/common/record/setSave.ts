/**
 * What a form saves, on its way to the server. Each save has a key, and stays with its record until it is answered: by
 * that key the server tells what became of it. A form that gets no answer asks, and never guesses.
 */
import { toRaw } from 'vue'
import { GENERATED_KEY, numberingOf } from '#model/numbers.ts'
import { refusalOf } from '#model/posting.ts'
import { correctedBy, CORRECTS_KEY, NOT_STORED, type Doc, type ZsgcResult } from '#model/request.ts'
import { bringUpToDate, OVERTAKEN, prepareSave, type Saved } from '#model/voucher.ts'
import { call, CloudError, isRefused } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/key.ts'
import { twice } from '#app/kit/twice.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { companyOf } from '#app/common/data/owner.ts'
import { radioDefault } from '#app/common/page/columns.ts'
import { failureOf, GONE, MAYBE_STORED } from '#app/common/request/failure.ts'
import { request } from '#app/common/request/request.ts'
import { columnsOf } from './columns.ts'
import { eraseVoucher } from './erase.ts'
import { isTyped, type Form } from './record.ts'

/**
 * Has a voucher saved or deleted: the record, its lines and what they move, all of it or nothing. Resolves the record's
 * id; nothing when it was refused, of which the user has been told. Rejects with false when the call fails: whether the
 * record is stored is open then, and saving it again is safe. `generated` are the numbers that the form has made, by
 * field; `overtaken` hears which record it is that somebody else has stored since.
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
    return await (mode === 'delete' ? eraseVoucher(fa, record) : save(fa, record, generated, overtaken))
  } finally {
    underWay.delete(form)
  }
}

const underWay = new WeakSet<object>()

type Overtaken = (_id: string) => unknown

async function save(fa: PageData, record: Doc, generated: Doc, overtaken?: Overtaken) {
  const { columns = [] } = fa.tb_options ?? {}
  const lineColumns = fa.detail?.tb_options?.columns ?? []
  const refusal = refusalOf(record, { columns, lineColumns, withoutPartner: fa.withoutPartner })
  if (refusal) return void toast(refusal)

  if (!record._id) record[GENERATED_KEY] = Object.keys(generated).filter((id) => record[id] === generated[id])
  // a save without an answer is sent again as it was
  let payload = openSave(record)?.payload ?? { tbname: fa.tbname, gid: companyOf(fa), ...prepareSave(record, newKey) }
  const answer = async ({ message, agree = [] }: CloudError) => {
    if (message === OVERTAKEN) return void (overtaken ? await overtaken(agree[0]!) : toast(message))
    if (!(await modal({ title: '提示', content: message }))) return undefined
    return (payload = { ...payload, agreed: [...(payload.agreed ?? []), ...agree] })
  }
  return (await send(fa, record, 'setSave', payload, answer))?.id
}

interface Sent {
  /** The function that stores it, and what that gets. */
  name: 'setSave' | 'ZSGC'
  payload: Doc
  /** What stood on the form. */
  form: Doc
}

/** A record's field with its last save, until the server has answered that. */
export const SENT_KEY = 'form_sent'

export const openSave = (record: Doc): Sent | undefined => record[SENT_KEY]

/**
 * Has a record stored, and brings it up to date. Resolves nothing when the server refuses, which the user has been told.
 * Rejects with false when the server has not said what became of it. Where the server asks something first, `answer` asks
 * the user, and resolves what is sent when he goes on.
 */
export async function send(
  fa: PageData,
  record: Doc,
  name: Sent['name'],
  payload: Doc,
  answer?: (question: CloudError) => Promise<Doc | undefined>,
): Promise<Saved | undefined> {
  const { [SENT_KEY]: last, ...form } = deepCopy(record)
  record[SENT_KEY] = { name, payload, form }
  if (!(await request())) {
    record[SENT_KEY] = last
    toast(NOT_STORED)
    throw false
  }
  let saved: Saved
  try {
    saved = await answerTo(record)
  } catch (reason) {
    const error = reason as CloudError
    const isRefusal = isRefused(error.status)
    if (isRefusal && error.agree && answer) {
      const next = await answer(error)
      return next && send(fa, record, name, next, answer)
    }
    toast(failureOf(fa.tbname, error, MAYBE_STORED))
    if (isRefusal) return undefined
    throw false
  }
  if (!saved.id) return void toast(`记录未保存！\n${GONE}`)
  await hear(fa, record, form, saved)
  return saved
}

export interface Late {
  /** The record as it was stored: what else was typed is a change of it. */
  stored: Doc
  /** Its user has typed something else since, or added a picture that is still on its way. */
  isChanged: boolean
}

/**
 * Asks the server what became of the record's last save, if that has no answer yet, and brings the record up to date.
 * Resolves nothing when there is no such save, or when nothing was stored; rejects where the server cannot be asked.
 */
export async function learnLast(form: Form, record: Doc): Promise<Late | undefined> {
  const last = openSave(record)
  if (!last) return undefined
  // the server knows the save only of the user who has sent it
  if (!(await request(true))) throw false
  const saved = await answerTo(record, true).catch((reason) => {
    if (openSave(record)) throw reason
  })
  if (!saved) return undefined
  const { fa } = form
  const { payload, form: stored } = last
  await hear(fa, record, stored, saved)
  bringUpToDate(stored, stored, saved)
  record[CORRECTS_KEY] = [...correctedBy(record), payload.saveKey]
  const isChanged = Boolean(form.arriving) || isTyped(form, record, stored)
  // he may leave it at that
  if (isChanged) await radioDefault(fa, stored).catch(() => {})
  return { stored, isChanged }
}

/**
 * Sends the record's save, or only asks for its answer. Rejects with a refusal when nothing was stored; with anything
 * else the server could not be asked, and the save stays open.
 */
async function answerTo(record: Doc, asks = false): Promise<Saved> {
  const { name, payload, form } = openSave(record)!
  try {
    const answer = await (asks ? twice(() => call(name, { ...payload, asks })) : call(name, payload))
    delete record[SENT_KEY]
    return name === 'setSave' ? answer : savedAlone(form, answer)
  } catch (error) {
    const { status, message } = error as CloudError
    // a user who may not ask just now has not heard that nothing is stored
    const isSure = asks ? status === 410 : isRefused(status)
    if (isSure) {
      delete record[SENT_KEY]
      throw error
    }
    if (asks) throw new CloudError(message, 0)
    return answerTo(record, true)
  }
}

/** The data function answers in other words; without an id there is no such record. */
function savedAlone({ _id }: Doc, { data = {} }: ZsgcResult): Saved {
  const { id = data.updated ? _id : '', data: [record = {}] = [] } = data
  return { id, record, lines: [], messages: [] }
}

/** Brings the record up to date, and says what its user has to hear of it; `sent` is how it stood then. */
async function hear(fa: PageData, record: Doc, sent: Doc, saved: Saved) {
  bringUpToDate(record, sent, saved)
  if (saved.messages.length) toast(saved.messages.join('\n'))
  // the user may have written down a number that a colleague was given meanwhile
  const changes = columnsOf(fa)
    .filter((column) => numberingOf(column) && sent[column.id] && column.id in saved.record)
    .map(({ id, title }) => `${title} ${sent[id]} 已被使用，改为 ${saved.record[id]}`)
  if (changes.length) await modal({ title: '提示', content: changes.join('\n'), showCancel: false })
}
