import type { Doc } from '#model/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { columnsOf, idsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'

/**
 * Says what a record lacks, its first field if no other is named, and leads there. Some forms get that value from where
 * they are opened: nobody shall look for a way to type it.
 */
export function tellMissing(editor: Editor, id = idsOf(editor.fa)[0]!): true {
  const title = columnsOf(editor.fa).find((column) => column.id === id)?.title ?? '名称'
  toast(editor.lead(id) ? `${title}不能为空` : `${title}不能为空，在这里无法填写`)
  return true
}

/** The partner is what a refused record lacks most often. */
export function leadToPartner(editor: Editor, record: Doc) {
  const [partner] = columnsOf(editor.fa)
  if (!partner || editor.fa.withoutPartner || record[`${partner.id}_fid`]) return
  if (!editor.lead(partner.id)) toast(`${partner.title}在这里无法填写`)
}
