/** If a colleague has saved the record meanwhile, the form loads his version, and repeats the user's changes in it. */
import { lineAmounts } from '#model/piece-rate.ts'
import { linesOf, OVERTAKEN } from '#model/voucher.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { recordFilter } from '#app/common/page/rights.ts'
import { columnsOf, idsOf } from '#app/common/record/columns.ts'
import { merge, type Versions } from '#app/common/record/merge.ts'
import { GONE } from '#app/common/request/failure.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { recalculate } from './amounts.ts'
import type { Editor } from './editor.ts'
import { loadRecord } from './load.ts'
import { withEmptyLists } from './open.ts'

const AMOUNT_FOLLOWS_FROM = ['quantity', 'unitPrice', 'price', 'conQuantity', 'conUnitPrice']

export async function reload(editor: Editor, storedId?: string) {
  const { fa, myCol, untouched } = editor
  // the user has closed the form: his changes come back when he opens it again
  if (editor.$life.ended) return toast(OVERTAKEN)
  // when the answer to a record's first save is lost, the form does not learn the record's id
  myCol._id ||= storedId
  const content = '记录已被其他人修改，您的修改还没有保存。\n重新载入后，您改过的内容仍会保留。'
  if (!(await modal({ title: '提示', content, confirmText: '重新载入' }))) return
  const theirs = await waitFor(loadRecord(fa, recordFilter(fa, myCol._id))).catch(() => false as const)
  if (!theirs) return theirs === undefined && toast(GONE)
  editor.loaded = deepCopy(theirs)
  const conflicts = mergeIntoForm(editor, { before: untouched, mine: myCol, theirs })
  editor.untouched = deepCopy(theirs)
  const message = conflicts.length ? describeConflicts(conflicts) : '已重新载入，请核对后再保存'
  await modal({ title: '提示', content: message, showCancel: false })
}

export const describeConflicts = (conflicts: string[]) => `双方都改过：\n${conflicts.join('\n')}\n请核对后再保存`

export function mergeIntoForm(editor: Editor, versions: Versions): string[] {
  const { fa, myCol } = editor
  const { record, conflicts } = merge(versions, columnsOf(fa), columnsOf(fa.detail))
  const storedLines = new Map(linesOf(versions.theirs).map((line) => [line._id, line]))
  for (const line of linesOf(record))
    if (AMOUNT_FOLLOWS_FROM.some((id) => line[id] !== storedLines.get(line._id)?.[id]))
      Object.assign(line, lineAmounts(line, idsOf(fa.detail), fa.isPieceWork))
  for (const field of Object.keys(myCol)) delete myCol[field]
  Object.assign(myCol, withEmptyLists(fa, record))
  recalculate(editor)
  return conflicts
}
