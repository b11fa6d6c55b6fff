/** While the user fills in a new attendance sheet or pay run, the form gets its lines from the server. */
import { RECORD_KEY } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import { linesOf } from '#model/voucher.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/new-key.ts'
import { pagesOf } from '#app/common/record/lines.ts'
import { recalculate } from './amounts.ts'
import type { Editor } from './editor.ts'
import { emptyLine, isAlike } from '#app/common/record/record.ts'

export interface LineMaking {
  /** When the user chooses another month, the lines that the form has made are replaced. */
  month: (record: Doc) => string
  isReady?: (record: Doc) => boolean
  /** Fields of the record that follow from the month, unless the user types something else. */
  fields: (record: Doc) => Doc
  /** Makes a line for each person from the server's records. If it returns no `lines`, the form keeps the old ones. */
  lines: (record: Doc) => Promise<FreshLines>
  /** Computes fields of a line from the rest of that line, for example the amount to pay. */
  derived?: (line: Doc) => Doc
}

interface FreshLines {
  lines?: Doc[]
  notice?: string
  warning?: string
}

export interface Made {
  /** The month. The phone stores it in drafts under this name. */
  subject: string
  fields: Doc
  /** By a person's id: the key of his line on the form, and the values that the form gave it. */
  lines: Record<string, { key: string; values: Doc }>
  said?: string
  isComplete: boolean
  /** Counts the attempts: only the answer to the last one is used. */
  turn: number
}

const BETWEEN_UPDATES = 500

export function nothingMade({ makeLines, myCol }: Pick<Editor, 'makeLines' | 'myCol'>): Made | undefined {
  if (!makeLines || myCol._id) return undefined
  const fields = Object.fromEntries(Object.keys(makeLines.fields(myCol)).map((id) => [id, myCol[id]]))
  return { subject: makeLines.month(myCol), fields, lines: {}, isComplete: false, turn: 0 }
}

/** Whether the form has still to make the lines: the record can't be saved without them. */
export const lacksLines = ({ made, myCol }: Editor) => Boolean(made && !myCol._id && !made.isComplete)

/** Runs after each entry. If the user has chosen another month, the lines made for the old one go at once. */
export function remakeLines(editor: Editor) {
  const { makeLines, made, myCol: record } = editor
  if (!makeLines || !made || record._id || editor.locked) return
  const month = makeLines.month(record)
  const fields = month ? makeLines.fields(record) : {}
  const isOtherMonth = month !== made.subject
  for (const [id, value] of Object.entries(fields))
    if (isOtherMonth || record[id] === made.fields[id]) record[id] = value
  if (isOtherMonth) {
    setLines(editor, linesOfUser(record, made))
    Object.assign(made, { subject: month, lines: {}, said: '', isComplete: false, turn: made.turn + 1 })
  }
  made.fields = fields
  // The form gets its first lines at once, since the user waits for them. Later it updates them at most twice a second.
  editor.pending.later(isFilled(made) ? BETWEEN_UPDATES : 0, () => updateLines(editor), 'lines')
}

const isFilled = ({ lines }: Made) => Object.keys(lines).length > 0

export async function updateLines(editor: Editor) {
  const { makeLines, made, myCol: record } = editor
  if (!makeLines || !made || record._id) return
  const turn = ++made.turn
  made.isComplete = !made.subject || makeLines.isReady?.(record) === false
  if (made.isComplete) return
  const request = makeLines.lines(record)
  const { lines, notice, warning } = await (isFilled(made) ? request : waitFor(request, '正在计算...'))
  if (turn !== made.turn || record._id) return
  made.isComplete = true
  if (lines) mergeLines(editor, made, lines)
  const message = warning || notice
  const isNews = message && message !== made.said
  made.said = message
  if (!isNews || (editor.$life.ended && editor.phase === 'typing')) return
  if (!warning) return toast(message)
  // the user reads the warning, then saves again
  if (editor.phase === 'saving') editor.refusals++
  void showWarning(warning)
}

/** Runs before a save: a colleague may have corrected piece work or punches since the form made its lines. */
export async function checkMadeLines(editor: Editor, madeBefore?: Made) {
  const { made } = editor
  if (!made || !madeBefore) return
  await updateLines(editor).catch(() => {})
  const isOtherMonth = made.subject !== madeBefore.subject
  const isSame = JSON.stringify(made.lines) === JSON.stringify(madeBefore.lines)
  if (!isFilled(madeBefore) || isOtherMonth || isSame) return
  if (editor.phase === 'saving') editor.refusals++
  void showWarning('明细有变动，已按最新数据计算')
}

const showWarning = (text: string) =>
  modal({
    title: '请核对',
    content: text.replaceAll('\n', '\n\n'),
    confirmText: '知道了',
    showCancel: false,
    isList: true,
  })

const personOn = ({ productId: person }: Doc): string => person?._id ?? person ?? ''

function linesOfUser(record: Doc, { lines }: Made) {
  const keys = new Set(Object.values(lines).map(({ key }) => key))
  return linesOf(record).filter((line) => !keys.has(line[RECORD_KEY]))
}

function mergeLines(editor: Editor, made: Made, newLines: Doc[]) {
  const { myCol: record, fa, makeLines } = editor
  const userLines = linesOfUser(record, made)
  const peopleOfUserLines = new Set(userLines.map(personOn))
  const linesByKey = new Map(linesOf(record).map((line) => [line[RECORD_KEY], line]))
  const madeLines: Made['lines'] = {}
  const lines = newLines.flatMap((values) => {
    const who = personOn(values)
    const madeBefore = made.lines[who]
    const line = madeBefore
      ? linesByKey.get(madeBefore.key)
      : !peopleOfUserLines.has(who) && { ...emptyLine(fa), [RECORD_KEY]: newKey() }
    madeLines[who] = { key: madeBefore?.key ?? (line ? line[RECORD_KEY] : ''), values: textsAndNumbersOf(values) }
    // the user has removed this line, or added one for the same person
    if (!line) return []
    for (const [id, value] of Object.entries(values)) if (!isTyped(id, line, madeBefore?.values)) line[id] = value
    return [Object.assign(line, makeLines!.derived?.(line))]
  })
  made.lines = madeLines
  setLines(editor, [...lines, ...userLines])
}

/** Leaves out records and lists, which the user can't have typed. */
const textsAndNumbersOf = (values: Doc): Doc =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => typeof value !== 'object'))

const isTyped = (id: string, line: Doc, madeValues: Doc = {}) => id in madeValues && !isAlike(line[id], madeValues[id])

/** Changes the list in place: `removeItem` holds this list while it asks the user whether to delete a line. */
function setLines(editor: Editor, lines: Doc[]) {
  const { myCol: record, fa } = editor
  if (!Array.isArray(record.detail)) record.detail = []
  record.detail.splice(0, record.detail.length, ...lines)
  fa.page = Math.min(fa.page, pagesOf(lines))
  recalculate(editor)
}
