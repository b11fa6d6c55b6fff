/** What keys do on the sheet. All other keys are left to the browser, also in the field of the selected cell. */
import { asksForMenu } from '#app/kit/press.ts'
import { loadWholeColumns } from './copying.ts'
import type { Spot } from './grid.ts'
import { save } from './menu.ts'
import { firstCell, goTo, select } from './selection.ts'
import type { Sheet } from './sheet.ts'
import { clear, discardTyping, finishTyping, undoOrRedo } from './typing.ts'

/** The field of the selected cell. */
export interface Bar {
  /** Opens it for typing; `anew` replaces what stands there. */
  edit: (anew?: boolean) => void
  /** The element in which the whole cell is typed. */
  field: () => HTMLElement | undefined
  /** Whether Enter ends what is typed in this element. */
  isLine: (target: EventTarget | null) => boolean
  /** Begins another line in a text of several lines. */
  breakLine: () => void
  /** Marks the next or the previous item that the field offers; false when it offers none. */
  offer: (step: number) => boolean
  /** Takes the marked item; false when none is marked. */
  take: () => boolean
  next: () => void
  /** Opens the menu of the selected cells. */
  menu: () => void
  /** Gives it the focus, so that the user can type at once. */
  ready: () => void
}

export function keyed(sheet: Sheet, event: KeyboardEvent, bar: Bar) {
  if (isOfMethod(event) || !sheet.grid) return
  const does = event.altKey ? onAltKey : sheet.mode === 'selects' ? onKeyInSheet : onKeyInField
  const isDone = does(sheet, event, bar)
  if (!isDone) return
  event.preventDefault()
  event.stopPropagation()
}

/**
 * Whether the key belongs to an input method, in the middle of a word. The Enter that ends the word has the code 229,
 * also where it comes after the word; a phone keyboard's own Enter counts at once.
 */
const isOfMethod = ({ isComposing, key, keyCode }: KeyboardEvent) => (key === 'Enter' ? keyCode === 229 : isComposing)

function onAltKey(sheet: Sheet, { key }: KeyboardEvent, bar: Bar): boolean {
  if (key !== 'Enter' || sheet.mode === 'selects') return false
  bar.breakLine()
  return true
}

const shortcuts: Record<string, (sheet: Sheet) => void> = {
  a: (sheet) => select(sheet, { x: -1, y: -1 }),
  s: save,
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
  // these keys press the button that has the focus
  if ((key === 'Enter' || key === ' ') && (event.target as HTMLElement).matches('button')) return false
  if (key === 'Enter' || key === 'F2') bar.edit()
  else if (key === 'Delete' || key === 'Backspace') void loadWholeColumns(sheet).then((isAll) => isAll && clear(sheet))
  else {
    // the letter goes on into the field, and replaces what stands there; that of an input method is called Process
    if (key.length === 1 || key === 'Process') bar.edit(true)
    return false
  }
  return true
}

/** Fields of several controls, and texts of several lines, have their own use for most keys. */
function onKeyInField(sheet: Sheet, event: KeyboardEvent, bar: Bar): boolean {
  const { key, target } = event
  if (key === 'Escape') {
    discardTyping(sheet)
    bar.ready()
    return true
  }
  if ((key === 'ArrowDown' || key === 'ArrowUp') && bar.offer(key === 'ArrowDown' ? 1 : -1)) return true
  if (key === 'Enter' && bar.take()) return true
  if (key === 'Enter' && bar.isLine(target)) {
    bar.next()
    return true
  }
  const leaves = key === 'Tab' || (key.startsWith('Arrow') && sheet.mode === 'replaces' && bar.isLine(target))
  if (!leaves || bar.field() !== target) return false
  finishTyping(sheet)
  return moveSelection(sheet, event)
}

/** The cell to which a key leads; with `toEdge`, for Ctrl, Home and End lead to the ends of the whole sheet. */
type Step = (sheet: Sheet, at: Spot, toEdge: boolean) => Spot | undefined

const beside =
  (step: number): Step =>
  ({ grid }, { x, y }) => {
    const { columns } = grid!.options
    do x += step
    while (columns[x]?.hidden)
    return columns[x] && { x, y }
  }

const below =
  (step: number): Step =>
  ({ grid }, { x, y }) => ({ x, y: grid!.rowNear(y, step) })

const steps: Record<string, Step> = {
  ArrowLeft: beside(-1),
  ArrowRight: beside(1),
  ArrowUp: below(-1),
  ArrowDown: below(1),
  PageUp: (sheet, at) => below(-sheet.grid!.frame.page)(sheet, at, false),
  PageDown: (sheet, at) => below(sheet.grid!.frame.page)(sheet, at, false),
  Home: (sheet, { y }, toEdge) => ({ ...firstCell(sheet), ...(!toEdge && { y }) }),
  End: ({ grid }, { y }, toEdge) => ({
    x: grid!.options.columns.findLastIndex(({ hidden }) => !hidden),
    y: toEdge ? grid!.end : y,
  }),
}

/** Returns whether it has used the key. From the last column Tab leads out of the sheet. */
function moveSelection(sheet: Sheet, { key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  const isTab = key === 'Tab'
  const step = isTab ? steps[shiftKey ? 'ArrowLeft' : 'ArrowRight'] : steps[key]
  if (!step || !sheet.block) return false
  const { block, ends } = sheet
  const isLonger = shiftKey && !isTab
  const spot = step(sheet, isLonger ? ends!.to : { x: block.x1, y: block.y1 }, ctrlKey || metaKey)
  if (spot) goTo(sheet, spot, isLonger ? ends!.from : spot)
  return spot !== undefined || !isTab
}
