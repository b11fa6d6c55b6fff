/** Everything by which the user changes cells: typing, choosing, picking, clearing. */
import { markRaw } from 'vue'
import type { Doc } from '#model/request.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { toast } from '#app/kit/dialogs.ts'
import { navigateTo } from '#app/kit/pages.ts'
import { answerFromPage } from '../type-master/page-answer.ts'
import { textOf, valueOf } from '#app/fields/readings.ts'
import { dataSet } from './changes.ts'
import type { Change } from './changes.ts'
import { calculate } from './checks.ts'
import { isBlank } from './grid.ts'
import { keep, Step } from './history.ts'
import type { Item } from './lookups.ts'
import { isLocked, NO_RIGHT } from './locks.ts'
import { goTo, showRow, showValue } from './selection.ts'
import { blankRow, delaySaving, put, putReference, referenceOf } from './sheet.ts'
import type { Place, Sheet, Typing } from './sheet.ts'

/** Writes into the cell with every key. The value is checked when the user has finished. */
export function type(sheet: Sheet, { row, x }: Place, value: unknown, inWords = false) {
  const column = sheet.grid!.options.columns[x]!
  // the row may have been deleted while he types
  if (column.readOnly || sheet.grid!.yOf(row) < 0) return
  sheet.typing ??= markRaw({ row, x, old: row[x], step: new Step() })
  if (!inWords) return write(sheet, row, { [column.id]: value }, sheet.typing.step)
  sheet.typing.words = String(value)
  showRow(sheet, row)
}

export function finishTyping(sheet: Sheet) {
  const { typing } = sheet
  sheet.typing = undefined
  sheet.mode = 'selects'
  if (typing?.words !== undefined) readWords(sheet, typing, typing.words.trim())
  if (!typing || typing.row[typing.x] === typing.old) return
  keep(sheet, typing.step)
  showRefusal(sheet, typing.row, checkCell(sheet, { ...typing, selectId: '' }))
}

/** Reads the typed text of a date or a choice. Where it is none, the user is told, and the old value comes back. */
function readWords(sheet: Sheet, { row, x, old, step }: Typing, text: string) {
  const column = sheet.grid!.options.columns[x]!
  const value = text === textOf(old, column) ? old : valueOf(text, column)
  if (value === undefined) toast(`${column.title}：${text} 请重新输入！`)
  write(sheet, row, { [column.id]: value ?? old }, step)
}

export function discardTyping(sheet: Sheet) {
  const { typing } = sheet
  sheet.typing = undefined
  sheet.mode = 'selects'
  if (!typing) return
  put(sheet, typing.row, { [sheet.grid!.options.columns[typing.x]!.id]: typing.old })
  showRow(sheet, typing.row)
}

function write(sheet: Sheet, row: Cells, fields: Doc, step?: Step) {
  const { data } = sheet.grid!.options
  if (isBlank(row) && !sheet.isPasting) sheet.begun = markRaw(row)
  // there is always an empty row left to type in
  if (row === data.at(-1)) sheet.grid!.put(data.length, [blankRow(sheet)], true)
  put(sheet, row, fields, step)
  showRow(sheet, row)
}

function checkCell(sheet: Sheet, change: Omit<Change, 'value'>): Promise<string> {
  const work = dataSet(sheet, { ...change, value: change.row[change.x] }).finally(() => showRow(sheet, change.row))
  return delaySaving(sheet, work)
}

/** Tells the user why his value did not stay. For one that stays the column becomes wide enough. */
function showRefusal(sheet: Sheet, row: Cells, work: Promise<string>) {
  void work.then((reason) => (reason ? toast(`${reason} 请重新输入！`) : sheet.grid!.fit([row])))
}

/** Resolves why the value was put back, an empty text when it stays. */
export async function setCell(sheet: Sheet, row: Cells, x: number, value: unknown, step: Step, selectId = '') {
  const old = row[x]
  if (old === value && !selectId) return ''
  write(sheet, row, { [sheet.grid!.options.columns[x]!.id]: value }, step)
  return checkCell(sheet, { row, x, old, selectId, step })
}

/** A change that the user can undo by itself. */
function changeCell(sheet: Sheet, row: Cells, x: number, value: unknown, selectId: string) {
  const step = new Step()
  keep(sheet, step)
  showRefusal(sheet, row, setCell(sheet, row, x, value, step, selectId))
}

export function choose(sheet: Sheet, cell: Place, { value, id, adds }: Item) {
  // the words by which the user has searched are no value of the cell
  discardTyping(sheet)
  if (adds === undefined) changeCell(sheet, cell.row, cell.x, value, id)
  else void add(sheet, cell, adds)
  // the cell gets a new field, where the searched words are gone
  sheet.shown = undefined
  showValue(sheet)
}

/** Opens the page that adds the missing record, and takes what it has added. */
async function add(sheet: Sheet, { row, x }: Place, text: string) {
  const column = sheet.grid!.options.columns[x]!
  if (!column.goToURL) return toast('没有找到添加页面')
  const take = (answer: unknown) => {
    const [, , saved, named] = Array.isArray(answer) ? answer : []
    const value = saved ? saved[named] : answer
    if (typeof value === 'string' || typeof value === 'number') changeCell(sheet, row, x, value, saved?._id ?? '')
  }
  const url = `${column.goToURL}${sheet.fa.optionid}&back=1&str=${encodeURIComponent(text)}`
  const hear = (event: string, payload: unknown) => event === 'someEvent' && take(payload)
  const answer = await answerFromPage(sheet, 'listEvent', () => navigateTo(url, hear))
  // after a save the form answers with an event, which is an array; without one it answers with its record
  if (Array.isArray(answer)) take(answer)
}

/** The user has picked a record on another page: writes its fields, and its id. */
export async function pick(sheet: Sheet, { row, x }: Place, fields: Doc) {
  const column = sheet.grid!.options.columns[x]!
  const old = row[x]
  const step = new Step()
  keep(sheet, step)
  write(sheet, row, fields, step)
  const selectId = fields[referenceOf(column)] ?? ''
  if (row[x] !== old) showRefusal(sheet, row, checkCell(sheet, { row, x, old, selectId, step }))
  for (const [field, value] of Object.entries(fields))
    if (/_fids?$/.test(field)) putReference(sheet, row, column, value, step, field)
  showValue(sheet)
}

export function clear(sheet: Sheet) {
  if (!sheet.block) return
  const { x1, y1, x2, y2 } = sheet.block
  const { columns } = sheet.grid!.options
  const rows = sheet.grid!.rows(y1, y2).filter((row) => !isBlank(row))
  if (rows.some((row) => isLocked(sheet, row))) return toast(NO_RIGHT)
  const step = new Step()
  keep(sheet, step)
  for (const row of rows)
    for (let x = x1; x <= x2; x++)
      if (!columns[x]!.readOnly && !columns[x]!.hidden) void setCell(sheet, row, x, '', step)
}

export function undoOrRedo(sheet: Sheet, isBack: boolean) {
  const { history, grid } = sheet
  const [from, to] = isBack ? [history.done, history.undone] : [history.undone, history.done]
  const step = from.pop()
  if (!step) return
  to.push(step)
  const { rows, columns } = step.cross()
  grid!.refresh(rows)
  const changed = new Set(rows)
  const y = grid!.options.data.findIndex((row) => changed.has(row))
  const x = columns.find((one) => !grid!.options.columns[one]!.hidden)
  if (y < 0 || x === undefined) return
  // the page's own arithmetic depends on these cells, too
  for (const one of columns) calculate(sheet, { x1: one, y1: y, x2: one, y2: y })
  goTo(sheet, { x, y })
}
