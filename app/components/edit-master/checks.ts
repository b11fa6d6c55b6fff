/** Runs the checks that columns name, and fills fields that follow from others: after each entry, and before a save. */
import { watch } from 'vue'
import { isNumeric } from '#model/amount.ts'
import { checkNamed } from '#model/check/index.ts'
import type { CheckParameters } from '#model/check/record.ts'
import { numberingOf } from '#model/numbers.ts'
import type { CheckCall, Column } from '#model/table.ts'
import type { Doc } from '#model/request.ts'
import { callByName, defaultsFor, sourceOf, runsOn } from '#app/common/check/byName.ts'
import type { Pass } from '#app/common/check/byName.ts'
import { NOT_STORED } from '#model/request.ts'
import { unansweredSave } from '#app/common/record/setSave.ts'
import { isAlike, isNothing, refill } from '#app/common/record/record.ts'
import { fieldOf, takesNumber } from '#app/fields/index.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { columnsOf, idsOf, titlesOf } from '#app/common/record/columns.ts'
import { recalculate } from './amounts.ts'
import type { Editor } from './editor.ts'
import { checkMadeLines, lacksLines } from './line-making.ts'

/** Checks or fills the fields of these columns one by one: a later field may need the value of an earlier one. */
export async function runChecks(editor: Editor, from: number, to: number, pass: Pass) {
  const columns = columnsOf(editor.fa)
  for (let ind = Math.max(from, 0); ind <= Math.min(to, columns.length - 1); ind++)
    for (const call of columns[ind]!.funs ?? []) await (pass === 'fill' ? fillField : checkValue)(editor, ind, call)
}

/** Before a save: repeats the checks that the server has not answered, and those that could not fill their field. */
export async function repeatChecks(editor: Editor) {
  const { checksToRepeat } = editor
  for (const [ind, { funs = [] }] of columnsOf(editor.fa).entries())
    for (const call of funs.filter((one) => checksToRepeat.has(one)))
      await (checkNamed(call.name)?.fills ? fillField : checkValue)(editor, ind, call)
  tellErrors(editor)
}

/** Waits for the checks and uploads that are under way. Returns whether the form accepts every value. */
export async function finishAndCheck(editor: Editor, runsAllChecks = false): Promise<boolean> {
  const { myCol: record, refusals } = editor
  const columns = columnsOf(editor.fa)
  // if the user has just typed something, the form makes its lines anew while this function waits
  const madeBefore = editor.made && { ...editor.made }
  await editor.form()?.finish()
  await editor.pending.finish()
  await checkMadeLines(editor, madeBefore)
  if (editor.refusals === refusals) await repeatChecks(editor)
  if (refill(record, columns)) recalculate(editor)
  const wrongField = unreadableNumber(record, columns) ?? tellEmptiedField(editor)
  if (wrongField) editor.form()?.scrollToField(wrongField.id)
  if (editor.refusals !== refusals || wrongField || lacksLines(editor)) return false
  if (runsAllChecks) await runChecks(editor, 0, Infinity, 'check')
  tellErrors(editor)
  return editor.refusals === refusals
}

export const unreadableNumber = (record: Doc, columns: Column[]): Column | undefined =>
  columns.find(
    (column) =>
      takesNumber(column) &&
      !column.hidden &&
      !column.readOnly &&
      !isNothing(record[column.id]) &&
      !isNumeric(record[column.id]),
  )

const TIME_TO_READ = 1500

/** If a check has emptied a field, the user is warned before a save can clear the stored value. */
function tellEmptiedField(editor: Editor): Column | undefined {
  const { fa, myCol: record, loaded, emptiedByChecks, leadToField, $life } = editor
  const emptiedColumn = columnsOf(fa).find(
    ({ id }) => emptiedByChecks.has(id) && isAlike(record[id], '') && !isAlike(loaded[id], ''),
  )
  if (!emptiedColumn) return void emptiedByChecks.clear()
  const { id, title } = emptiedColumn
  leadToField(id)
  toast(`${title} 还是空的，再次保存会清除原来的“${loaded[id]}”`)
  // a second tap within this time is a mistake, and must not save
  $life.later(TIME_TO_READ, () => emptiedByChecks.delete(id))
  return emptiedColumn
}

async function checkValue(editor: Editor, ind: number, call: CheckCall) {
  const parameters = defaultsFor(editor, ind)
  if (!runsOn(call.name, 'check', parameters.str)) return void editor.checksToRepeat.delete(call)
  const record = editor.myCol
  const column = columnsOf(editor.fa)[ind]!
  const { id, type } = column
  // a stored record gets its old number back when a new one is refused: people know the old one
  const oldNumber = numberingOf(column) && record._id ? editor.loaded[id] : undefined
  if (oldNumber && parameters.str === oldNumber) return void editor.checksToRepeat.delete(call)
  const answer = await runCheck(editor, call, parameters)
  // the user may have typed something else meanwhile
  if (!answer || answer.result || record[id] !== parameters.str) return
  noteError(editor, ind, answer.msg)
  record[id] = oldNumber || (fieldOf(type).numeric ? 0 : '')
  editor.emptiedByChecks.add(id)
  editor.refusals++
}

async function fillField(editor: Editor, ind: number, call: CheckCall) {
  const { myCol: record, generated, sources, fa } = editor
  const { id } = columnsOf(fa)[ind]!
  // the user is in this field: he may have emptied it to type a number of his own
  if (id === editor.focusedField()) return
  const parameters = defaultsFor(editor, ind)
  const oldValue = record[id]
  const source = sourceOf(call, parameters)
  const isOutdated = isMadeByForm(editor, id) && source !== sources[id]
  if (!runsOn(call.name, 'fill', isOutdated ? '' : oldValue)) return
  const answer = await runCheck(
    editor,
    call,
    isOutdated ? { ...parameters, myCol: { ...record, [id]: '' } } : parameters,
  )
  const isNumber = makesNumber(call)
  if (answer && !answer.result) {
    // The form makes some codes from the first field. It shows no error until the user has filled in that field.
    if (!isNumber || record[idsOf(fa)[0]!]) noteError(editor, ind, answer.msg)
    // a missing number stops no save: the server then makes one
    if (!isNumber) repeatBeforeSave(editor, call)
  }
  if (record[id] !== oldValue || !(answer?.result || isOutdated)) return
  record[id] = answer?.result ? answer.data : ''
  if (!isNumber) return
  generated[id] = record[id]
  sources[id] = source
}

const makesNumber = ({ name }: CheckCall) => checkNamed(name)?.fills === 'ifEmpty'

const isMadeByForm = ({ myCol, generated, loaded }: Editor, id: string) =>
  Boolean(myCol[id]) && myCol[id] === generated[id] && myCol[id] !== loaded[id]

async function runCheck(editor: Editor, call: CheckCall, parameters: Partial<CheckParameters>) {
  editor.checksToRepeat.delete(call)
  try {
    return await callByName(call, parameters)
  } catch (reason) {
    // if a request has failed, the user has been told, and the reason is `false`
    if (reason) console.error(reason)
    if (makesNumber(call)) return undefined
    repeatBeforeSave(editor, call)
    // "not stored" may be untrue while an earlier save of this record has no answer
    if (editor.phase !== 'typing' && !unansweredSave(editor.myCol)) toast(NOT_STORED)
    return undefined
  }
}

function repeatBeforeSave(editor: Editor, call: CheckCall) {
  editor.checksToRepeat.add(call)
  editor.refusals++
}

const noteError = (editor: Editor, ind: number, msg: string) =>
  void editor.unreadErrors.push(`${titlesOf(editor.fa)[ind]} ${msg}`)

let isAsking = false

/** Shows all new errors in one message. If the user is on another page, it waits until he is back at this form. */
export function tellErrors(editor: Editor) {
  const { unreadErrors, $life, $page } = editor
  if (!unreadErrors.length || isAsking) return
  if (!$page.isFront()) return onReturn(editor, () => tellErrors(editor))
  $life.later(10, async () => {
    if (isAsking || !unreadErrors.length) return
    if (!$page.isFront()) return tellErrors(editor)
    isAsking = true
    await modal({ title: '数值错误', content: unreadErrors.splice(0).join('\n'), showCancel: false })
    isAsking = false
    tellErrors(editor)
  })
}

export function onReturn({ $life, $page }: Editor, work: () => void) {
  const stop = watch($page.isFront, (isFront) => {
    if (!isFront) return
    stop()
    work()
  })
  $life.onEnd(stop)
}
