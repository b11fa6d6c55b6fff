/** What is typed is checked, as its columns say, and what follows from it filled in: field by field, and before a save. */
import { watch } from 'vue'
import { isNumeric } from '#model/amount.ts'
import { checkNamed } from '#model/check/index.ts'
import type { Vocabulary } from '#model/check/record.ts'
import { numberingOf } from '#model/numbers.ts'
import type { CheckCall, Column } from '#model/table.ts'
import type { Doc } from '#model/request.ts'
import { callByName, defaultsFor, sourceOf, takesPart } from '#app/common/check/byName.ts'
import type { Pass } from '#app/common/check/byName.ts'
import { NOT_STORED } from '#model/request.ts'
import { openSave } from '#app/common/record/setSave.ts'
import { isAlike, isNothing, refill } from '#app/common/record/record.ts'
import { fieldOf, takesNumber } from '#app/fields/index.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { columnsOf, idsOf, titlesOf } from '#app/common/record/columns.ts'
import { calculate } from './amounts.ts'
import type { Editor } from './editor.ts'
import { lacksLines, makeNow } from './made.ts'

/** One column after the other, so that what a later one needs of an earlier one is there. */
export async function runChecks(editor: Editor, from: number, to: number, pass: Pass) {
  const columns = columnsOf(editor.fa)
  for (let ind = Math.max(from, 0); ind <= Math.min(to, columns.length - 1); ind++)
    for (const call of columns[ind]!.funs ?? []) await (pass === 'fill' ? fill : judge)(editor, ind, call)
}

/** Asks once more what could not be asked, or was answered with an error that may still stand. */
export async function recheck(editor: Editor) {
  const { doubts } = editor
  for (const [ind, { funs = [] }] of columnsOf(editor.fa).entries())
    for (const call of funs.filter((one) => doubts.has(one)))
      await (checkNamed(call.name)?.fills ? fill : judge)(editor, ind, call)
  tellErrors(editor)
}

/**
 * Finishes what the user's last touch has set going, before the record is saved or handed back. Resolves whether no value
 * was refused; `isChecked`: all of them are checked once more.
 */
export async function settle(editor: Editor, isChecked = false): Promise<boolean> {
  const { myCol: record, refused } = editor
  const columns = columnsOf(editor.fa)
  await editor.form()?.finish()
  await editor.pending.finish()
  // a record whose lines could not be made is not complete
  if (lacksLines(editor)) await makeNow(editor).catch(() => {})
  if (editor.refused === refused) await recheck(editor)
  if (refill(record, columns)) calculate(editor, [-1, 'calculate', record, ''])
  const unread = unreadNumber(record, columns) ?? emptiedField(editor)
  if (unread) editor.form()?.reveal(unread.id)
  if (editor.refused !== refused || unread || lacksLines(editor)) return false
  if (isChecked) await runChecks(editor, 0, Infinity, 'check')
  tellErrors(editor)
  return editor.refused === refused
}

/** A field that the user can correct, and that holds something else than the number it is for. */
export const unreadNumber = (record: Doc, columns: Column[]): Column | undefined =>
  columns.find(
    (column) =>
      takesNumber(column) &&
      !column.hidden &&
      !column.readOnly &&
      !isNothing(record[column.id]) &&
      !isNumeric(record[column.id]),
  )

/** What a check has emptied would be stored so, over what was there: its user hears of it once. */
function emptiedField({ fa, myCol: record, loaded, emptied, lead }: Editor): Column | undefined {
  const lost = columnsOf(fa).find(({ id }) => emptied.has(id) && isAlike(record[id], '') && !isAlike(loaded[id], ''))
  emptied.clear()
  if (!lost) return undefined
  lead(lost.id)
  toast(`${lost.title} 还是空的，再次保存会清除原来的“${loaded[lost.id]}”`)
  return lost
}

async function judge(editor: Editor, ind: number, call: CheckCall) {
  const given = defaultsFor(editor, ind)
  if (!takesPart(call.name, 'check', given.str)) return void editor.doubts.delete(call)
  const record = editor.myCol
  const column = columnsOf(editor.fa)[ind]!
  const { id, type } = column
  // people know a stored record by its number: it stays until a better one is there, and is not made anew
  const known = numberingOf(column) && record._id ? editor.loaded[id] : undefined
  if (known && given.str === known) return void editor.doubts.delete(call)
  const answer = await ask(editor, call, given)
  // what the user has typed while the answer was on its way stays
  if (!answer || answer.result || record[id] !== given.str) return
  complain(editor, ind, answer.msg)
  record[id] = known || (fieldOf(type).numeric ? 0 : '')
  editor.emptied.add(id)
  editor.refused++
}

async function fill(editor: Editor, ind: number, call: CheckCall) {
  const { myCol: record, generated, sources, fa } = editor
  const { id } = columnsOf(fa)[ind]!
  // who has emptied a number to give one of his own is about to type it
  if (id === editor.inHand()) return
  const given = defaultsFor(editor, ind)
  const before = record[id]
  const source = sourceOf(call, given)
  const isOutdated = isOurs(editor, id) && source !== sources[id]
  if (!takesPart(call.name, 'fill', isOutdated ? '' : before)) return
  const answer = await ask(editor, call, isOutdated ? { ...given, myCol: { ...record, [id]: '' } } : given)
  const isNumber = checkNamed(call.name)?.fills === 'once'
  if (answer && !answer.result) {
    // a record that has no name yet lacks what numbers are made of: no mistake of the user's
    if (record[idsOf(fa)[0]!]) complain(editor, ind, answer.msg)
    // without a number of its own a record can be stored: it gets one there
    if (!isNumber) hold(editor, call)
  }
  if (record[id] !== before || !(answer?.result || isOutdated)) return
  record[id] = answer?.result ? answer.data : ''
  if (!isNumber) return
  generated[id] = record[id]
  sources[id] = source
}

/** A number that this form has made, and that is not stored yet. */
const isOurs = ({ myCol, generated, loaded }: Editor, id: string) =>
  Boolean(myCol[id]) && myCol[id] === generated[id] && myCol[id] !== loaded[id]

/** Undefined when nobody can tell now: then it is asked again before the record is saved. */
async function ask(editor: Editor, call: CheckCall, given: Partial<Vocabulary>) {
  editor.doubts.delete(call)
  try {
    return await callByName(call, given)
  } catch (reason) {
    // the failed call has told the user
    if (reason) console.error(reason)
    if (checkNamed(call.name)?.fills === 'once') return undefined
    hold(editor, call)
    // of a save that nobody has answered yet it is open
    if (editor.phase !== 'typing' && !openSave(editor.myCol)) toast(NOT_STORED)
    return undefined
  }
}

/** The record is not saved as long as this stands. */
function hold(editor: Editor, call: CheckCall) {
  editor.doubts.add(call)
  editor.refused++
}

const complain = (editor: Editor, ind: number, msg: string) =>
  void editor.errors.push(`${titlesOf(editor.fa)[ind]} ${msg}`)

let asking = false

/** Shows all that was found wrong and not read yet, in one message, once the user is back at this form. */
export function tellErrors(editor: Editor) {
  const { errors, $life, $page } = editor
  if (!errors.length || asking) return
  if (!$page.isFront()) return whenFront(editor, () => tellErrors(editor))
  $life.later(10, async () => {
    if (asking || !errors.length) return
    // another page may have opened since
    if (!$page.isFront()) return tellErrors(editor)
    asking = true
    await modal({ title: '数值错误', content: errors.splice(0).join('\n'), showCancel: false })
    asking = false
    tellErrors(editor)
  })
}

/** Does it once, when the user comes back to this form. */
export function whenFront({ $life, $page }: Editor, work: () => void) {
  const stop = watch($page.isFront, (isFront) => {
    if (!isFront) return
    stop()
    work()
  })
  $life.onEnd(stop)
}
