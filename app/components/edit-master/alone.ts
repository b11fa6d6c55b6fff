/** Saves a record that has no lines: all of a new one, of a stored one what its user has changed. */
import { toNumber } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import { fieldsOf, isList } from '#model/lists.ts'
import { GENERATED_KEY } from '#model/numbers.ts'
import { RECORD_KEY, SEEN_FIELDS } from '#model/request.ts'
import type { Datar, Doc } from '#model/request.ts'
import { RIGHTS_CHANGES, rightsChanged } from '#model/rights.ts'
import type { Saved } from '#model/voucher.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { recordFilter } from '#app/common/page/rights.ts'
import { columnsOf, nameOf } from '#app/common/record/columns.ts'
import { changes } from '#app/common/record/record.ts'
import { send } from '#app/common/record/setSave.ts'
import { fieldOf } from '#app/fields/index.ts'
import type { CloudError } from '#app/kit/cloud.ts'
import { modal } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/key.ts'
import type { Editor } from './editor.ts'
import { tellMissing } from './missing.ts'

/** Resolves nothing when it was refused, of which the user has been told. */
export async function saveAlone(editor: Editor, record: Doc): Promise<Saved | undefined> {
  const { fa } = editor
  const name = nameOf(fa)
  if (!isNamed(record[name])) return void tellMissing(editor, name)
  const { _id, ...content } = deepCopy(record)
  if (!_id) return send(fa, record, 'ZSGC', addition(editor, content))
  const changed = changesOf(editor, content)
  const answer = async (question: CloudError) =>
    (await goesOn(editor, changed, question)) ? change(editor, _id, changed) : undefined
  return send(fa, record, 'ZSGC', change(editor, _id, changed), answer)
}

/** A spreadsheet gives a number where goods are called 304. */
const isNamed = (value: unknown) =>
  typeof value === 'number' ? value !== 0 : (typeof value === 'string' || Array.isArray(value)) && value.length > 0

function addition({ fa, generated }: Editor, content: Doc): Datar {
  const made = Object.keys(generated).filter((id) => content[id] === generated[id])
  const saveKey = newKey()
  const contentObj = { ...content, [RECORD_KEY]: saveKey, ...(made.length && { [GENERATED_KEY]: made }) }
  return { tbname: fa.tbname, M_action: 'TianJia', saveKey, contentObj }
}

/** Of rights only the changed rows are sent: a colleague may have taken others away since. */
function changesOf({ fa, loaded }: Editor, content: Doc): Doc {
  const changed = changes(content, loaded)
  for (const { id } of columnsOf(fa).filter(({ type }) => type === 'selArray')) {
    delete changed[id]
    const rights: unknown = content[id]
    if (!Array.isArray(rights) || JSON.stringify(rights) === JSON.stringify(loaded[id])) continue
    changed[RIGHTS_CHANGES] = rightsChanged(loaded[id], rights)
  }
  if (!columnsOf(fa).find(({ id }) => id === 'up_time')?.typed) changed.up_time = now()
  return changed
}

/**
 * What the form has shown goes along: the server asks before it writes over an amount that a colleague has changed, and
 * puts lists together.
 */
function change(editor: Editor, _id: string, changed: Doc): Datar {
  const { fa, loaded } = editor
  const seen = [...amountsIn(editor, changed), ...listsIn(editor, changed)].map((field) => [field, loaded[field] ?? ''])
  return {
    tbname: fa.tbname,
    M_action: 'XiuGai',
    saveKey: newKey(),
    matchObj: recordFilter(fa, _id),
    contentObj: { ...changed, ...(seen.length && { [SEEN_FIELDS]: Object.fromEntries(seen) }) },
  }
}

const amountsIn = ({ fa }: Editor, changed: Doc): string[] =>
  columnsOf(fa).flatMap(({ id, type }) => (fieldOf(type).numeric && id in changed ? [id] : []))

const listsIn = ({ fa, loaded }: Editor, changed: Doc): string[] =>
  columnsOf(fa).flatMap((column) =>
    fieldsOf(column).filter((field) => field in changed && isList(column, changed[field], loaded[field])),
  )

/** Others have changed an amount that the user changes, too: `agree` names what stands there now. */
async function goesOn(editor: Editor, changed: Doc, { message, agree = [] }: CloudError): Promise<boolean> {
  const { loaded } = editor
  const amounts = amountsIn(editor, changed)
  const others = amounts.filter((id, at) => toNumber(loaded[id]) !== toNumber(agree[at]))
  // from now on the user has seen them
  for (const [at, id] of amounts.entries()) loaded[id] = Number(agree[at])
  const content = `${message}\n您填写的是${others.map((id) => changed[id]).join('、')}`
  return (await modal({ title: '提示', content, confirmText: '仍然保存', cancelText: '返回核对' })) === true
}
