/** The user changes cells of a sheet: he types, chooses, picks, clears or undoes. Nothing is stored until he saves. */
import { markRaw } from 'vue'
import type { Doc } from '#model/request.ts'
import { tidied } from '#app/common/record/columns.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { toast } from '#app/kit/dialogs.ts'
import { navigateTo } from '#app/kit/pages.ts'
import { answerFromPage } from '../type-master/page-answer.ts'
import { textOf, valueOf } from '#app/fields/readings.ts'
import { dataSet } from './changes.ts'
import type { Change } from './changes.ts'
import { calculate } from './checks.ts'
import { isBlank } from './grid.ts'
import { addToHistory, Step } from './history.ts'
import type { Item } from './lookups.ts'
import { isLocked, NO_RIGHT } from './locks.ts'
import { goTo, showIfSelected, showValue } from './selection.ts'
import { blankRow, delaySaving, writeCells, writeReference, referenceOf } from './sheet.ts'
import type { Place, Sheet, Typing } from './sheet.ts'

/** `inWords`: the user types a date or an option as text, which is turned into a value when he has finished. */
export function typeInCell(sheet: Sheet, { row, x }: Place, value: unknown, inWords = false) {
  const column = sheet.grid!.options.columns[x]!
  // the row may have been deleted meanwhile
  if (column.readOnly || sheet.grid!.yOf(row) < 0) return
  sheet.typing ??= markRaw({ row, x, old: row[x], step: new Step() })
  if (!inWords) return write(sheet, row, { [column.id]: value }, sheet.typing.step)
  sheet.typing.words = String(value)
  showIfSelected(sheet, row)
}

export function finishTyping(sheet: Sheet) {
  const { typing } = sheet
  sheet.typing = undefined
  sheet.mode = 'selects'
  if (typing?.words !== undefined) readWords(sheet, typing, typing.words.trim())
  else if (typing) tidy(sheet, typing)
  if (!typing || typing.row[typing.x] === typing.old) return
  addToHistory(sheet, typing.step)
  showRefusal(sheet, typing.row, checkCell(sheet, { ...typing, selectId: '' }))
}

/** Reads a typed date or choice. If the text is neither, the user is told, and the old value comes back. */
function readWords(sheet: Sheet, { row, x, old, step }: Typing, text: string) {
  const column = sheet.grid!.options.columns[x]!
  const value = text === textOf(old, column) ? old : valueOf(text, column)
  if (value === undefined) toast(`${column.title}：${text} 请重新输入！`)
  write(sheet, row, { [column.id]: value ?? old }, step)
}

function tidy(sheet: Sheet, { row, x, step }: Typing) {
  const column = sheet.grid!.options.columns[x]!
  const value = tidied(sheet.fa, column, row[x])
  if (value !== row[x]) write(sheet, row, { [column.id]: value }, step)
}

export function discardTyping(sheet: Sheet) {
  const { typing } = sheet
  sheet.typing = undefined
  sheet.mode = 'selects'
  if (!typing) return
  writeCells(sheet, typing.row, { [sheet.grid!.options.columns[typing.x]!.id]: typing.old })
  showIfSelected(sheet, typing.row)
}

function write(sheet: Sheet, row: Cells, fields: Doc, step?: Step) {
  const { data } = sheet.grid!.options
  if (isBlank(row) && !sheet.isPasting) sheet.newRow = markRaw(row)
  if (row === data.at(-1)) sheet.grid!.put(data.length, [blankRow(sheet)], true)
  writeCells(sheet, row, fields, step)
  showIfSelected(sheet, row)
}

function checkCell(sheet: Sheet, change: Omit<Change, 'value'>): Promise<string> {
  const work = dataSet(sheet, { ...change, value: change.row[change.x] }).finally(() =>
    showIfSelected(sheet, change.row),
  )
  return delaySaving(sheet, work)
}

/** Tells the user why his value was refused, or makes the column wide enough for it. */
function showRefusal(sheet: Sheet, row: Cells, work: Promise<string>) {
  void work.then((reason) => (reason ? toast(`${reason} 请重新输入！`) : sheet.grid!.fit([row])))
}

export async function setCell(sheet: Sheet, row: Cells, x: number, value: unknown, step: Step, selectId = '') {
  const old = row[x]
  if (old === value && !selectId) return ''
  write(sheet, row, { [sheet.grid!.options.columns[x]!.id]: value }, step)
  return checkCell(sheet, { row, x, old, selectId, step })
}

function changeCell(sheet: Sheet, row: Cells, x: number, value: unknown, selectId: string) {
  const step = new Step()
  addToHistory(sheet, step)
  showRefusal(sheet, row, setCell(sheet, row, x, value, step, selectId))
}

export function chooseItem(sheet: Sheet, cell: Place, { value, id, adds }: Item) {
  // the words that the user has typed were only a search
  discardTyping(sheet)
  if (adds === undefined) changeCell(sheet, cell.row, cell.x, value, id)
  else void addMissingRecord(sheet, cell, adds)
  // After a choice the bar accepts no text. A new bar lets the user type into the cell again.
  sheet.shown = undefined
  showValue(sheet)
}

async function addMissingRecord(sheet: Sheet, { row, x }: Place, text: string) {
  const column = sheet.grid!.options.columns[x]!
  if (!column.goToURL) return toast('没有找到添加页面')
  const fillIn = (answer: unknown) => {
    const [, , savedRecord, nameField] = Array.isArray(answer) ? answer : []
    const value = savedRecord ? savedRecord[nameField] : answer
    if (typeof value === 'string' || typeof value === 'number') changeCell(sheet, row, x, value, savedRecord?._id ?? '')
  }
  const url = `${column.goToURL}${sheet.fa.optionid}&back=1&str=${encodeURIComponent(text)}`
  // the form for taking stock stays open after a save, and tells by this event what was saved
  const onMessage = (event: string, payload: unknown) => event === 'someEvent' && fillIn(payload)
  const answer = await answerFromPage(sheet, 'listEvent', () => navigateTo(url, onMessage))
  // after a save the answer is an array; if the user comes back without saving, it is only what the form contained
  if (Array.isArray(answer)) fillIn(answer)
}

/**
 * The user has picked a record on another page. Its fields go into the row. Ids go into columns of their own, which the
 * sheet adds if it lacks them.
 */
export async function fillFromPicked(sheet: Sheet, { row, x }: Place, fields: Doc) {
  const column = sheet.grid!.options.columns[x]!
  const old = row[x]
  const step = new Step()
  addToHistory(sheet, step)
  const isId = ([field]: [string, unknown]) => /_fids?$/.test(field)
  const picked = Object.entries(fields)
  write(sheet, row, Object.fromEntries(picked.filter((one) => !isId(one))), step)
  const name = row[x]
  if (name !== old) {
    const work = checkCell(sheet, { row, x, old, selectId: fields[referenceOf(column)] ?? '', step })
    showRefusal(sheet, row, work)
    await work
    // the name was refused, or the user has undone the choice meanwhile: the old name is back, and keeps its id
    if (row[x] !== name) return
  }
  for (const [field, id] of picked.filter(isId)) writeReference(sheet, row, column, id, step, field)
  showValue(sheet)
}

export function clear(sheet: Sheet) {
  if (!sheet.block) return
  const { x1, y1, x2, y2 } = sheet.block
  const { columns } = sheet.grid!.options
  const rows = sheet.grid!.rows(y1, y2).filter((row) => !isBlank(row))
  if (rows.some((row) => isLocked(sheet, row))) return toast(NO_RIGHT)
  const step = new Step()
  addToHistory(sheet, step)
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
  const { rows, columns } = step.swap()
  grid!.refresh(rows)
  const changed = new Set(rows)
  const y = grid!.options.data.findIndex((row) => changed.has(row))
  const x = columns.find((one) => !grid!.options.columns[one]!.hidden)
  if (y < 0 || x === undefined) return
  // the page may compute other cells from the restored ones
  for (const one of columns) calculate(sheet, { x1: one, y1: y, x2: one, y2: y })
  goTo(sheet, { x, y })
}
