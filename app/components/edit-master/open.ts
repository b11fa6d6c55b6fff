/**
 * Loads the record that a form shows, or begins a new one, as the form's address says. From `Edit?_id=123` come the
 * `opid` "_id" and the `optionid` "123".
 */
import { RECORD_KEY } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { fieldOf } from '#app/fields/index.ts'
import { newKey } from '#app/kit/new-key.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'
import { prepareColumns } from './lookups.ts'
import { modeOf } from './modes.ts'

export async function openRecord(
  editor: Editor,
  optionid: string,
  opid: string,
  rights?: Promise<unknown>,
): Promise<Doc | undefined> {
  const { fa } = editor
  // A form that is being saved switches off the checks of every form. The form that opens now needs them.
  da.myif = 1
  prepareColumns(fa)
  // the user adds this record in the middle of another form: for example a customer, while he enters a delivery
  if (fa.sign) {
    Object.assign(fa.config, { title: '请选择...', img3: 'affirm.png', rightIcon: 'search' })
    fa.permission.del = false
    fa.tool = { save: { comm: 'affirm.png', img: 'save.png', cnName: '确定', check: true } }
  }
  try {
    const record = (await modeOf(opid).load?.(editor, optionid)) ?? (fa.Col || {})
    // if the form opened before the app knew the user's rights, it would be locked
    await rights
    if (typeof record === 'string') return showReason(editor, record)
    if (!record._id) record[RECORD_KEY] ??= newKey()
    return withEmptyLists(fa, record)
  } catch {
    editor.noAnswer = true
    return showReason(editor, '加载失败，请检查网络后重试！')
  }
}

export function withEmptyLists(fa: PageData, record: Doc): Doc {
  for (const { id, type } of columnsOf(fa)) if (fieldOf(type).isList && !Array.isArray(record[id])) record[id] = []
  return record
}

export function showReason(editor: Editor, reason: string) {
  editor.noData = reason
  editor.show = false
  editor.fa.disabled = true
  editor.fa.tool = {}
  return undefined
}
