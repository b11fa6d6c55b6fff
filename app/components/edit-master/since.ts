/** Whoever waits long for a save may go on typing: what he enters meanwhile was not sent, and must not get lost. */
import { linesOf } from '#model/voucher.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { changes, isAlike } from '#app/common/record/record.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { Editor } from './editor.ts'

const isTyped = ({ readOnly, hidden, type }: Column) => !readOnly && !hidden && !['cardObj', 'cardArray'].includes(type)

/** A text goes with the records that it names. */
const fieldsOf = (columns: Column[]) => columns.filter(isTyped).flatMap(({ id }) => [id, `${id}_fid`, `${id}_fids`])

const some = (record: Doc, fields: string[]): Doc =>
  Object.fromEntries(fields.map((field) => [field, deepCopy(record[field])]))

export interface Typing {
  /** The answer has come, and has changed nothing on the form yet. */
  arrived: () => void
  /** Takes the record as saved. True when there is more on the form by now, of which the user has heard. */
  stored: () => boolean
}

/** To be called when a record is sent. */
export function watchTyping(editor: Editor, record: Doc): Typing {
  const { detail } = editor.fa
  const ofLine = detail ? fieldsOf(columnsOf(detail)) : []
  const sent = [
    [record, some(record, fieldsOf(columnsOf(editor.fa)))],
    ...linesOf(record).map((line) => [line, some(line, ofLine)]),
  ] as [Doc, Doc][]
  /** What has been typed over, as it was sent. */
  let before: Doc[] | undefined
  const arrived = () => {
    before ??= sent.map(([one, was]) =>
      some(
        was,
        Object.keys(was).filter((field) => !isAlike(one[field], was[field])),
      ),
    )
  }
  const stored = () => {
    arrived()
    const [saved, ...lines] = sent.map(([one], at): Doc => ({ ...deepCopy(one), ...before![at] }))
    if (Array.isArray(record.detail)) saved!.detail = lines
    editor.loaded = saved!
    editor.settled()
    if (!Object.keys(changes(record, saved!)).length) return false
    editor.untouched = deepCopy(saved!)
    toast('已保存。等待时修改的内容还没有保存，请再保存一次')
    return true
  }
  return { arrived, stored }
}
