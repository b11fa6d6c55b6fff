/** The way of a form's record to the back end: all of a new one, of a stored one what its user has changed. */
import { toNumber } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import { fieldsOf, isList } from '#model/lists.ts'
import { GENERATED_KEY, numberingOf } from '#model/numbers.ts'
import { RECORD_KEY, SEEN_FIELDS } from '#model/request.ts'
import type { Datar, Doc, ZsgcData, ZuvEvt } from '#model/request.ts'
import { RIGHTS_CHANGES, rightsChanged } from '#model/rights.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { recordFilter } from '#app/common/page/rights.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { changes } from '#app/common/record/record.ts'
import { hear, savedAlone } from '#app/common/record/heard.ts'
import { setSave } from '#app/common/record/setSave.ts'
import { zuvData } from '#app/common/request/request.ts'
import { fieldOf } from '#app/fields/index.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/key.ts'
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

export type How = 'with lines' | 'alone'

/**
 * Stores what is on the form and brings the record up to date. Resolves how it was stored; false when it was refused,
 * which its user has been told.
 */
export async function store(editor: Editor, record: Doc): Promise<How | false> {
  leaveNumbers(editor, record)
  // lines that are made from now on come too late
  if (editor.made) editor.made.turn++
  // they have a table of their own, and move what they name
  if (Array.isArray(record.detail)) return (await storeWithLines(editor, record)) && 'with lines'
  return (await storeAlone(editor, record)) && 'alone'
}

async function storeWithLines(editor: Editor, record: Doc) {
  const { fa, generated } = editor
  const overtaken = (_id?: string) => reload(editor, _id)
  const isStored = Boolean(await setSave(fa, record, 'edit', generated, overtaken))
  if (!isStored) leadToPartner(editor, record)
  return isStored
}

async function storeAlone(editor: Editor, record: Doc) {
  const columns = columnsOf(editor.fa)
  if (!isNamed(record[columns[0]!.id])) return !tellMissing(editor)
  const { _id, ...content } = deepCopy(record)
  const answer = await (_id ? update(editor, record, changesOf(editor, content)) : add(editor, record, content))
  if (answer) await hear(columns, record, record, savedAlone(record, answer))
  else toast('记录未保存！')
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

function add({ fa, generated }: Editor, form: Doc, content: Doc): Promise<ZsgcData> {
  const { tbname } = fa
  const made = Object.keys(generated).filter((id) => content[id] === generated[id])
  const saveKey = newKey()
  const contentObj = { ...content, [RECORD_KEY]: saveKey, ...(made.length && { [GENERATED_KEY]: made }) }
  return zuvData({ datar: { tbname, M_action: 'TianJia', saveKey, contentObj }, typed: true, form }, tbname)
}

const listsIn = ({ fa, loaded }: Editor, changed: Doc): string[] =>
  columnsOf(fa).flatMap((column) =>
    fieldsOf(column).filter((field) => field in changed && isList(column, changed[field], loaded[field])),
  )

async function update(editor: Editor, form: Doc, changed: Doc): Promise<ZsgcData | undefined> {
  const { fa, loaded } = editor
  if (!columnsOf(fa).find(({ id }) => id === 'up_time')?.typed) changed.up_time = now()
  const amounts = columnsOf(fa).flatMap(({ id, type }) => (fieldOf(type).numeric && id in changed ? [id] : []))
  // nobody writes unseen over what others have made of them since, and lists are put together
  const seen = [...amounts, ...listsIn(editor, changed)].map((field) => [field, loaded[field] ?? ''])
  const datar: Datar = {
    tbname: fa.tbname,
    M_action: 'XiuGai',
    saveKey: newKey(),
    matchObj: recordFilter(fa, form._id),
    contentObj: { ...changed, ...(seen.length && { [SEEN_FIELDS]: Object.fromEntries(seen) }) },
  }
  const envelope: ZuvEvt = { datar, typed: true, form }
  try {
    const answer = await zuvData(envelope, fa.tbname)
    return answer?.updated ? answer : undefined
  } catch (reason) {
    if (!amounts.length || !envelope.question) throw reason
    const { text, agree } = envelope.question
    const others = amounts.filter((id, at) => toNumber(loaded[id]) !== toNumber(agree[at]))
    // from now on the user has seen them
    for (const [at, id] of amounts.entries()) loaded[id] = Number(agree[at])
    const content = `${text}\n您填写的是${others.map((id) => changed[id]).join('、')}`
    if (!(await modal({ title: '提示', content, confirmText: '仍然保存', cancelText: '返回核对' }))) throw reason
    return update(editor, form, changed)
  }
}
