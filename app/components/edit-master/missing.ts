import { toast } from '#app/kit/dialogs.ts'
import { columnsOf, idsOf } from './editor.ts'
import type { Editor } from './editor.ts'

/** Says what a record lacks, its first field if no other is named, and leads there. */
export function tellMissing(editor: Editor, id = idsOf(editor.fa)[0]!): true {
  const title = columnsOf(editor.fa).find((column) => column.id === id)?.title ?? '名称'
  toast(`${title}不能为空`)
  editor.lead(id)
  return true
}
