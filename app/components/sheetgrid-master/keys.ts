/** The keys that a spreadsheet page handles itself, such as arrows and Ctrl+Z. The browser handles all others. */
import { asksForMenu } from '#app/kit/long-press.ts'
import { loadWholeColumns } from './copying.ts'
import type { Spot } from './grid.ts'
import { saveAsFile } from './menu.ts'
import { firstCell, goTo, select } from './selection.ts'
import type { Sheet } from './sheet.ts'
import { clear, discardTyping, finishTyping, undoOrRedo } from './typing.ts'

/** What keys can do with the selected cell, mostly in the bar that holds its field. */
interface Bar {
  edit: (replacesValue?: boolean) => void
  /** The input element, if the cell has a single one. */
  field: () => HTMLElement | undefined
  isLine: (target: EventTarget | null) => boolean
  breakLine: () => void
  /** For the arrow keys: moves the mark in the list that the field offers. Returns false if no list is shown. */
  markItem: (step: number) => boolean
  takeMarked: () => boolean
  toNextCell: () => void
  menu: () => void
  focusCell: () => void
}

export function onKey(sheet: Sheet, event: KeyboardEvent, bar: Bar) {
  if (isForInputMethod(event) || !sheet.grid) return
  const does = event.altKey ? onAltKey : sheet.mode === 'selects' ? onKeyInSheet : onKeyInField
  const isDone = does(sheet, event, bar)
  if (!isDone) return
  event.preventDefault()
  event.stopPropagation()
}

/**
 * Whether an input method needs the key to write a word. An Enter with the code 229 only ends such a word, even if
 * `isComposing` is false. Any other Enter is for the sheet, even if `isComposing` is true: phone keyboards send Enter
 * before the word has ended.
 */
const isForInputMethod = ({ isComposing, key, keyCode }: KeyboardEvent) =>
  key === 'Enter' ? keyCode === 229 : isComposing

function onAltKey(sheet: Sheet, { key }: KeyboardEvent, bar: Bar): boolean {
  if (key !== 'Enter' || sheet.mode === 'selects') return false
  bar.breakLine()
  return true
}

const shortcuts: Record<string, (sheet: Sheet) => void> = {
  a: (sheet) => select(sheet, { x: -1, y: -1 }),
  s: saveAsFile,
  y: (sheet) => undoOrRedo(sheet, false),
  z: (sheet) => undoOrRedo(sheet, true),
  Z: (sheet) => undoOrRedo(sheet, false),
}

function onKeyInSheet(sheet: Sheet, event: KeyboardEvent, bar: Bar): boolean {
  const { key } = event
  const isCommand = event.ctrlKey || event.metaKey
  const shortcut = isCommand && shortcuts[event.shiftKey ? key.toUpperCase() : key.toLowerCase()]
  if (shortcut) {
    shortcut(sheet)
    return true
  }
  if (moveSelection(sheet, event)) return true
  if (isCommand || !sheet.block) return false
  if (asksForMenu(event)) {
    bar.menu()
    return true
  }
  // these keys press a button that has the focus
  if ((key === 'Enter' || key === ' ') && (event.target as HTMLElement).matches('button')) return false
  if (key === 'Enter' || key === 'F2') bar.edit()
  else if (key === 'Delete' || key === 'Backspace') void loadWholeColumns(sheet).then((isAll) => isAll && clear(sheet))
  else {
    // the browser writes the letter into the field, where it replaces the value; input methods send "Process"
    if (key.length === 1 || key === 'Process') bar.edit(true)
    return false
  }
  return true
}

/** In a cell with several fields, the browser handles all keys but Escape. */
function onKeyInField(sheet: Sheet, event: KeyboardEvent, bar: Bar): boolean {
  const { key, target } = event
  if (key === 'Escape') {
    discardTyping(sheet)
    bar.focusCell()
    return true
  }
  if ((key === 'ArrowDown' || key === 'ArrowUp') && bar.markItem(key === 'ArrowDown' ? 1 : -1)) return true
  if (key === 'Enter' && bar.takeMarked()) return true
  if (key === 'Enter' && bar.isLine(target)) {
    bar.toNextCell()
    return true
  }
  const leaves = key === 'Tab' || (key.startsWith('Arrow') && sheet.mode === 'replaces' && bar.isLine(target))
  if (!leaves || bar.field() !== target) return false
  finishTyping(sheet)
  return moveSelection(sheet, event)
}

/** The cell to which a key leads. With Ctrl (`toEdge`) Home and End lead to the corners of the sheet. */
type Move = (sheet: Sheet, at: Spot, toEdge: boolean) => Spot | undefined

const columnBeside =
  (step: number): Move =>
  ({ grid }, { x, y }) => {
    const { columns } = grid!.options
    do x += step
    while (columns[x]?.hidden)
    return columns[x] && { x, y }
  }

const rowBelow =
  (step: number): Move =>
  ({ grid }, { x, y }) => ({ x, y: grid!.rowNear(y, step) })

const moves: Record<string, Move> = {
  ArrowLeft: columnBeside(-1),
  ArrowRight: columnBeside(1),
  ArrowUp: rowBelow(-1),
  ArrowDown: rowBelow(1),
  PageUp: (sheet, at) => rowBelow(-sheet.grid!.frame.rowsInSight)(sheet, at, false),
  PageDown: (sheet, at) => rowBelow(sheet.grid!.frame.rowsInSight)(sheet, at, false),
  Home: (sheet, { y }, toEdge) => ({ ...firstCell(sheet), ...(!toEdge && { y }) }),
  End: ({ grid }, { y }, toEdge) => ({
    x: grid!.options.columns.findLastIndex(({ hidden }) => !hidden),
    y: toEdge ? grid!.lastFilledRow : y,
  }),
}

/** Returns false if the browser shall handle the key: from the last column Tab leads out of the sheet. */
function moveSelection(sheet: Sheet, { key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  const isTab = key === 'Tab'
  const step = isTab ? moves[shiftKey ? 'ArrowLeft' : 'ArrowRight'] : moves[key]
  if (!step || !sheet.block) return false
  const { block, ends } = sheet
  const isLonger = shiftKey && !isTab
  const spot = step(sheet, isLonger ? ends!.to : { x: block.x1, y: block.y1 }, ctrlKey || metaKey)
  if (spot) goTo(sheet, spot, isLonger ? ends!.from : spot)
  return spot !== undefined || !isTab
}
