import type { Doc } from '#model/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { columnsOf, idsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'

/** Leads the user to an empty field, or says that he can't fill it in here. Returns true: the form must stay open. */
export function tellMissing(editor: Editor, id = idsOf(editor.fa)[0]!): true {
  const title = columnsOf(editor.fa).find((column) => column.id === id)?.title ?? '名称'
  toast(editor.leadToField(id) ? `${title}不能为空` : `${title}不能为空，在这里无法填写`)
  return true
}

/** Called after a failed save: if the customer, for example, is missing, leads the user to that field. */
export function leadToPartner(editor: Editor, record: Doc) {
  const [partner] = columnsOf(editor.fa)
  if (!partner || editor.fa.withoutPartner || record[`${partner.id}_fid`]) return
  if (!editor.leadToField(partner.id)) toast(`${partner.title}在这里无法填写`)
}
