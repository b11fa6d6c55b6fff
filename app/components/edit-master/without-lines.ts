/** Saves a record that has no lines. Of a stored record only the fields that the user has changed are sent. */
import { toNumber } from '#model/amount.ts'
import { isBlank } from '#model/check/record.ts'
import { now } from '#model/clock.ts'
import { fieldsOf, isList } from '#model/lists.ts'
import { GENERATED_KEY } from '#model/numbers.ts'
import { RECORD_KEY, SEEN_FIELDS } from '#model/request.ts'
import type { Datar, Doc } from '#model/request.ts'
import { RIGHTS_CHANGES, rightsChanged } from '#model/rights.ts'
import { OVERTAKEN, type Saved } from '#model/voucher.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { recordFilter } from '#app/common/page/rights.ts'
import { columnsOf, nameField } from '#app/common/record/columns.ts'
import { changes } from '#app/common/record/record.ts'
import { loadReferred, referredBy } from '#app/common/record/referred.ts'
import { sendSave } from '#app/common/record/setSave.ts'
import { fieldOf } from '#app/fields/index.ts'
import type { CloudError } from '#app/kit/cloud.ts'
import { modal } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/new-key.ts'
import type { Editor } from './editor.ts'
import { tellMissing } from './missing.ts'

export async function saveWithoutLines(editor: Editor, record: Doc): Promise<Saved | undefined> {
  const { fa } = editor
  const name = nameField(fa)
  if (isBlank(record[name])) return void tellMissing(editor, name)
  const { _id, ...content } = deepCopy(record)
  if (!_id) return sendSave(fa, record, 'ZSGC', requestToAdd(editor, content))
  const changedFields = changesOf(editor, content)
  const askUser = async (question: CloudError) => {
    if (question.message === OVERTAKEN) return showApplicationAnew(fa, record)
    return (await askToSaveAnyway(editor, changedFields, question))
      ? requestToChange(editor, _id, changedFields)
      : undefined
  }
  return sendSave(fa, record, 'ZSGC', requestToChange(editor, _id, changedFields), askUser)
}

/**
 * A worker has changed his request for leave or money while his superior was answering it. The superior sees the new
 * request, and has to save his answer again.
 */
async function showApplicationAnew(fa: PageData, record: Doc) {
  await loadReferred(fa, [record])
  await modal({ title: '提示', content: '申请的内容已有修改，请核对后再保存', showCancel: false })
  return undefined
}

function requestToAdd({ fa, generated }: Editor, content: Doc): Datar {
  const keptNumbers = Object.keys(generated).filter((id) => content[id] === generated[id])
  const saveKey = newKey()
  const contentObj = { ...content, [RECORD_KEY]: saveKey, ...(keptNumbers.length && { [GENERATED_KEY]: keptNumbers }) }
  return { tbname: fa.tbname, M_action: 'TianJia', saveKey, contentObj }
}

/** In a list of rights (`selArray`), only rows that the user changed are sent, so a colleague's changes stay. */
function changesOf({ fa, loaded }: Editor, content: Doc): Doc {
  const changedFields = changes(content, loaded)
  for (const { id } of columnsOf(fa).filter(({ type }) => type === 'selArray')) {
    delete changedFields[id]
    const rights: unknown = content[id]
    if (!Array.isArray(rights) || JSON.stringify(rights) === JSON.stringify(loaded[id])) continue
    changedFields[RIGHTS_CHANGES] = rightsChanged(loaded[id], rights)
  }
  if (!columnsOf(fa).find(({ id }) => id === 'up_time')?.typed) changedFields.up_time = now()
  return changedFields
}

/**
 * Also sends the amounts and lists as the form loaded them, so that the server notices a colleague's changes. The same
 * goes for the loan or leave that the user approves or rejects.
 */
function requestToChange(editor: Editor, _id: string, changedFields: Doc): Datar {
  const { fa, loaded } = editor
  const seen = [...amountsIn(editor, changedFields), ...listsIn(editor, changedFields)].map((field) => [
    field,
    loaded[field] ?? '',
  ])
  const application = referredBy(fa, loaded.productId)?.record
  if (application) seen.push(['productId', application])
  return {
    tbname: fa.tbname,
    M_action: 'XiuGai',
    saveKey: newKey(),
    matchObj: recordFilter(fa, _id),
    contentObj: { ...changedFields, ...(seen.length && { [SEEN_FIELDS]: Object.fromEntries(seen) }) },
  }
}

const amountsIn = ({ fa }: Editor, changedFields: Doc): string[] =>
  columnsOf(fa).flatMap(({ id, type }) => (fieldOf(type).numeric && id in changedFields ? [id] : []))

const listsIn = ({ fa, loaded }: Editor, changedFields: Doc): string[] =>
  columnsOf(fa).flatMap((column) =>
    fieldsOf(column).filter((field) => field in changedFields && isList(column, changedFields[field], loaded[field])),
  )

/** Asks the user whether his amounts replace those of a colleague. */
async function askToSaveAnyway(
  editor: Editor,
  changedFields: Doc,
  { message, agree: storedAmounts = [] }: CloudError,
): Promise<boolean> {
  const { loaded } = editor
  const amounts = amountsIn(editor, changedFields)
  // The message names no amount that the colleague has left alone, or has changed to the user's own value.
  const replacedAmounts = amounts.filter((id, at) =>
    [loaded[id], changedFields[id]].every((one) => toNumber(one) !== toNumber(storedAmounts[at])),
  )
  // The question shows the user the stored amounts. If he then saves, the server does not ask about them again.
  for (const [at, id] of amounts.entries()) loaded[id] = Number(storedAmounts[at])
  const content = `${message}\n您填写的是${replacedAmounts.map((id) => changedFields[id]).join('、')}`
  return (await modal({ title: '提示', content, confirmText: '仍然保存', cancelText: '返回核对' })) === true
}
