/**
 * Lines that a page makes of other records (attendance of punches, pay of attendance) for a record that nobody has
 * saved yet. They are made anew whenever the user has entered something; what he has done to them stays.
 */
import { RECORD_KEY } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import { linesOf } from '#model/voucher.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { newKey } from '#app/kit/key.ts'
import { pagesOf } from '#app/common/record/lines.ts'
import { calculate } from './amounts.ts'
import type { Editor } from './editor.ts'
import { emptyLine, isAlike } from '#app/common/record/record.ts'

export interface LineMaking {
  /** What the lines are about, a month for example: with it all of them change, whatever was typed. Empty: nothing yet. */
  subject: (record: Doc) => string
  /** Whether the record names all that the lines depend on. */
  isReady?: (record: Doc) => boolean
  /** Fields of the record that follow from the subject, until the user types his own. */
  fields: (record: Doc) => Doc
  /**
   * The lines as they follow from what is stored now, one for each person; none leave those that are there. What there
   * is to say of it the user is told once.
   */
  lines: (record: Doc) => Promise<Making>
  /** Fields of a line that follow from its others, also from typed ones. */
  derived?: (line: Doc) => Doc
}

interface Making {
  lines?: Doc[]
  says?: string
  /** The same, where he has to act on it: it stays until he has read it. */
  warns?: string
}

/** What was made last. */
export interface Made {
  subject: string
  fields: Doc
  /** By the ids of the persons: the keys of their lines on the form, and the values that these were given. */
  lines: Record<string, { key: string; values: Doc }>
  said?: string
  /** Nothing is missing: the record may be saved. */
  isComplete: boolean
  turn: number
}

const ENTERED = 500

/** What a new record has been given before its user touches it. */
export function nothingMade({ makeLines, myCol }: Pick<Editor, 'makeLines' | 'myCol'>): Made | undefined {
  if (!makeLines || myCol._id) return undefined
  const fields = Object.fromEntries(Object.keys(makeLines.fields(myCol)).map((id) => [id, myCol[id]]))
  return { subject: makeLines.subject(myCol), fields, lines: {}, isComplete: false, turn: 0 }
}

export const lacksLines = ({ made, myCol }: Editor) => Boolean(made && !myCol._id && !made.isComplete)

/** The user has entered something. Lines about something else than before go at once, the new ones come soon. */
export function remakeLines(editor: Editor) {
  const { makeLines, made, myCol: record } = editor
  if (!makeLines || !made || record._id || editor.locked) return
  const subject = makeLines.subject(record)
  const fields = subject ? makeLines.fields(record) : {}
  const isOther = subject !== made.subject
  for (const [id, value] of Object.entries(fields)) if (isOther || record[id] === made.fields[id]) record[id] = value
  if (isOther) {
    replace(editor, ownLines(record, made))
    Object.assign(made, { subject, lines: {}, said: '', isComplete: false, turn: made.turn + 1 })
  }
  made.fields = fields
  // the first lines are waited for, and new ones come when the user has gone on
  editor.pending.later(isFilled(made) ? ENTERED : 0, () => makeNow(editor), 'lines')
}

const isFilled = ({ lines }: Made) => Object.keys(lines).length > 0

/** Only the newest answer counts, and none for a record that has been saved meanwhile or is on its way. */
export async function makeNow(editor: Editor) {
  const { makeLines, made, myCol: record } = editor
  if (!makeLines || !made || record._id) return
  const turn = ++made.turn
  made.isComplete = !made.subject || makeLines.isReady?.(record) === false
  if (made.isComplete) return
  const asked = makeLines.lines(record)
  const { lines, says, warns } = await (isFilled(made) ? asked : waitFor(asked, '正在计算...'))
  if (turn !== made.turn || record._id) return
  made.isComplete = true
  if (lines) exchange(editor, made, lines)
  const said = warns || says
  const isNews = said && said !== made.said
  made.said = said
  // of a record that was given up nobody needs to hear
  if (!isNews || (editor.$life.ended && editor.phase === 'typing')) return
  if (!warns) return toast(said)
  // he is about to store what he has not read yet
  if (editor.phase === 'saving') editor.refused++
  void warn(warns)
}

const warn = (text: string) =>
  modal({
    title: '请核对',
    content: text.replaceAll('\n', '\n\n'),
    confirmText: '知道了',
    showCancel: false,
    isList: true,
  })

const whoseLine = ({ productId }: Doc): string => productId?._id ?? productId ?? ''

/** The lines that the user has added himself. */
function ownLines(record: Doc, { lines }: Made) {
  const keys = new Set(Object.values(lines).map(({ key }) => key))
  return linesOf(record).filter((line) => !keys.has(line[RECORD_KEY]))
}

function exchange(editor: Editor, made: Made, fresh: Doc[]) {
  const { myCol: record, fa, makeLines } = editor
  const own = ownLines(record, made)
  const taken = new Set(own.map(whoseLine))
  const byKey = new Map(linesOf(record).map((line) => [line[RECORD_KEY], line]))
  const given: Made['lines'] = {}
  const lines = fresh.flatMap((values) => {
    const who = whoseLine(values)
    const before = made.lines[who]
    const line = before ? byKey.get(before.key) : !taken.has(who) && { ...emptyLine(fa), [RECORD_KEY]: newKey() }
    given[who] = { key: before?.key ?? (line ? line[RECORD_KEY] : ''), values: simple(values) }
    // the user has removed it, or has made one of his own
    if (!line) return []
    for (const [id, value] of Object.entries(values)) if (!isTyped(id, line, before?.values)) line[id] = value
    return [Object.assign(line, makeLines!.derived?.(line))]
  })
  made.lines = given
  replace(editor, [...lines, ...own])
}

/** Whole records and lists are not typed in. */
const simple = (values: Doc): Doc =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => typeof value !== 'object'))

const isTyped = (id: string, line: Doc, given: Doc = {}) => id in given && !isAlike(line[id], given[id])

/** In place: a question about one of the lines may be open. */
function replace(editor: Editor, lines: Doc[]) {
  const { myCol: record, fa } = editor
  if (!Array.isArray(record.detail)) record.detail = []
  record.detail.splice(0, record.detail.length, ...lines)
  fa.page = Math.min(fa.page, pagesOf(lines))
  calculate(editor, [-1, 'calculate', record, ''])
}
