/** The way of a form's record to the back end: all of a new one, of a stored one what its user has changed. */
import { now } from '#model/clock.ts'
import { GENERATED_KEY, numberingOf } from '#model/numbers.ts'
import { SEEN_FIELDS } from '#model/request.ts'
import type { Datar, Doc, ZuvEvt } from '#model/request.ts'
import { RIGHTS_CHANGES, rightsChanged } from '#model/rights.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import type { PageData } from '#app/common/data/com.ts'
import { recordFilter } from '#app/common/page/rights.ts'
import { columnsOf, movingField } from '#app/common/record/columns.ts'
import { changes } from '#app/common/record/record.ts'
import { tellNumbers } from '#app/common/record/renumbered.ts'
import { setSave } from '#app/common/record/setSave.ts'
import { zuvData } from '#app/common/request/request.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import type { Editor } from './editor.ts'
import { leadToPartner, tellMissing } from './missing.ts'
import { reload } from './reload.ts'

/** A number that the form could not make, without the network perhaps, is made where the record is stored. */
function leaveNumbers({ fa, generated }: Editor, record: Doc) {
  for (const column of columnsOf(fa)) {
    const { id } = column
    if (numberingOf(column) && !record[id]) generated[id] = record[id]
  }
}

/** Whoever no longer waits cannot type on what is being sent. */
export const leaver = (editor: Editor) => () => void (editor.left = true)

/**
 * Stores what is on the form and brings the record up to date. Resolves how it was stored; false when it was refused,
 * which its user has been told.
 */
export async function store(editor: Editor, record: Doc): Promise<'with lines' | 'alone' | false> {
  leaveNumbers(editor, record)
  // lines that are made from now on come too late
  if (editor.made) editor.made.turn++
  // they have a table of their own, and move what they name
  if (Array.isArray(record.detail)) return (await storeWithLines(editor, record)) && 'with lines'
  return (await storeAlone(editor, record)) && 'alone'
}

async function storeWithLines(editor: Editor, record: Doc) {
  const { fa, generated } = editor
  const hooks = { overtaken: () => reload(editor), left: leaver(editor) }
  const isStored = Boolean(await setSave(fa, record, 'edit', generated, hooks))
  if (!isStored) leadToPartner(editor, record)
  return isStored
}

async function storeAlone(editor: Editor, record: Doc) {
  const columns = columnsOf(editor.fa)
  if (!isNamed(record[columns[0]!.id])) return !tellMissing(editor)
  const { _id, ...content } = deepCopy(record)
  const answer = await (_id ? update(editor, _id, changesOf(editor, content)) : add(editor, content))
  if (!answer) toast('记录未保存！')
  const [numbers = {}] = answer?.data ?? []
  const shown = { ...record }
  Object.assign(record, numbers, { _id: answer?.id ?? _id })
  await tellNumbers(columns, shown, numbers)
  return Boolean(answer)
}

/** Spreadsheets give a number where somebody has called his goods 304. */
const isNamed = (value: unknown) =>
  typeof value === 'number' ? value !== 0 : (typeof value === 'string' || Array.isArray(value)) && value.length > 0

/** Of rights only the changed rows are sent: a colleague may have taken others away since. */
function changesOf({ fa, loaded }: Editor, content: Doc): Doc {
  const changed = changes(content, loaded)
  for (const { id } of columnsOf(fa).filter(({ type }) => type === 'selArray')) {
    delete changed[id]
    const rights: unknown = content[id]
    if (!Array.isArray(rights) || JSON.stringify(rights) === JSON.stringify(loaded[id])) continue
    changed[RIGHTS_CHANGES] = rightsChanged(loaded[id], rights)
  }
  return changed
}

const send = ({ tbname }: PageData, datar: Omit<Datar, 'tbname'>) =>
  zuvData({ datar: { tbname, ...datar }, typed: true }, tbname)

async function add(editor: Editor, content: Doc) {
  const { fa, generated, tried } = editor
  const made = Object.keys(generated).filter((id) => content[id] === generated[id])
  const earlier = [...tried]
  tried.push(content)
  const contentObj = { ...content, ...(made.length && { [GENERATED_KEY]: made }) }
  const answer = await send(fa, { M_action: 'TianJia', contentObj })
  // of several tries the back end keeps the first that arrives: it may lack what was corrected since
  const since: Doc = Object.assign({}, ...earlier.map((one) => changes(content, one)))
  if (answer?.id && Object.keys(since).length) await update(editor, answer.id, since)
  // the answer tells what that first try was given
  for (const numbers of answer?.data ?? []) for (const id of Object.keys(since)) delete numbers[id]
  return answer
}

async function update(editor: Editor, _id: string, changed: Doc): Promise<Doc | undefined> {
  const { fa, loaded } = editor
  if (!columnsOf(fa).find(({ id }) => id === 'up_time')?.typed) changed.up_time = now()
  const field = movingField(fa.tbname)
  const moving = field && field in changed && field in loaded ? field : undefined
  const seen = moving && { [SEEN_FIELDS]: { [moving]: loaded[moving] } }
  const datar: Datar = {
    tbname: fa.tbname,
    M_action: 'XiuGai',
    matchObj: recordFilter(fa, _id),
    contentObj: { ...changed, ...seen },
  }
  const envelope: ZuvEvt = { datar, typed: true }
  try {
    const answer = await zuvData(envelope, fa.tbname)
    return answer?.updated ? answer : undefined
  } catch (reason) {
    if (!moving || !envelope.question) throw reason
    const { text, agree } = envelope.question
    // from now on the user has seen it
    loaded[moving] = Number(agree[0])
    const content = `${text}\n您填写的是${changed[moving]}`
    if (!(await modal({ title: '提示', content, confirmText: '仍然保存', cancelText: '返回核对' }))) throw reason
    return waitFor(update(editor, _id, changed), '正在更新...', leaver(editor))
  }
}
