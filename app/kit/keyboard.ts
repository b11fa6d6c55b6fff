/** Makes the app usable with a keyboard: many ready-made controls do not react to keys. */
import { allowPinches, focusOn, keepFocusInPopups, frontPopup, moveFocus, isVisible, isInWheel } from './popups.ts'
import { turnWheelsByMouse, stopSpinningWheels, typeOn } from './wheels.ts'

/** True from a press of Tab until the next touch or click. `app.css` then shows where the focus is. */
export const isUsingKeyboard = () => document.documentElement.classList.contains('by-keys')

const markKeyboardUse = (byKeys: boolean) => void document.documentElement.classList.toggle('by-keys', byKeys)

export function supportKeyboard() {
  const beforeOthers = (event: KeyboardEvent) => {
    if (event.key === 'Tab') markKeyboardUse(true)
    // Enter, held down, would also answer the question that it has opened
    const isHeld = event.repeat && event.key === 'Enter' && !(event.target as Element).matches('textarea')
    if (!isHeld || !(event.target as Element).closest('.van-popup, button')) return
    event.preventDefault()
    event.stopPropagation()
  }
  for (const stage of ['keydown', 'keypress', 'keyup'] as const) addEventListener(stage, keepKeyInPopup, true)
  // the spreadsheet (`sheetgrid-master`) passes few keys on, so the app must hear them first
  addEventListener('keydown', beforeOthers, true)
  addEventListener('pointerdown', () => markKeyboardUse(false), true)
  addEventListener('keydown', (event) => {
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'f' && focusSearch()) event.preventDefault()
    if (event.defaultPrevented || event.isComposing || event.altKey || event.ctrlKey || event.metaKey) return
    const target = event.target as HTMLElement
    if (typeOn(target, event.key) || keys[event.key]?.(target, event)) event.preventDefault()
  })
  keepFocusInPopups(isUsingKeyboard)
  allowPinches()
  turnWheelsByMouse()
  stopSpinningWheels()
}

const pressedIn = new Map<string, Element | null>()

/** If a key press opens or closes a popup, the same press must not act on what the user sees next. */
function keepKeyInPopup(event: KeyboardEvent) {
  const here = (event.target as Element).closest('.van-popup, .page')
  if (event.type === 'keydown' && !event.repeat) return void pressedIn.set(event.code, here)
  const origin = pressedIn.get(event.code)
  if (!origin || origin === here) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** The work of each key. If it returns true, the browser does nothing with the key. */
const keys: Record<string, (target: HTMLElement, event: KeyboardEvent) => boolean> = {
  Enter: (target, { repeat }) =>
    !repeat && (pressConfirm(target) || submitForm(target) || press(target, `${pressable}, [role=link]`)),
  ' ': (target, { repeat }) => !repeat && press(target, pressable),
  Escape: closePopup,
  Tab(_, { shiftKey }) {
    const popup = frontPopup()
    if (popup) moveFocus(popup, shiftKey ? -1 : 1)
    return popup !== undefined
  },
  ArrowDown: (target) => moveByArrow(target, 1),
  ArrowRight: (target) => moveByArrow(target, 1),
  ArrowUp: (target) => moveByArrow(target, -1),
  ArrowLeft: (target) => moveByArrow(target, -1),
}

/** Ctrl+F leads to the search field of the page, if it has one: the browser finds only rows that are drawn. */
function focusSearch(): boolean {
  const search = [...document.querySelectorAll<HTMLInputElement>('[data-finds]')].find(isVisible)
  if (!search || frontPopup()) return false
  search.focus()
  search.select()
  return true
}

const pressable = ['button', 'checkbox', 'radio', 'switch', 'tab'].map((role) => `[role=${role}]`).join()

/** Clicks a control that only looks like a button. Real buttons and links are pressed by the browser itself. */
function press(target: HTMLElement, which: string): boolean {
  const onlyLooksPressable = target.matches(which) && !target.matches('button, a')
  if (onlyLooksPressable) target.click()
  return onlyLooksPressable
}

function pressConfirm(target: HTMLElement): boolean {
  const isHere = isInWheel(target) || target.matches('.van-dialog')
  const popup = isHere && target.closest('.van-popup')
  const confirm = popup && popup.querySelector<HTMLElement>('.van-picker__confirm, .van-dialog__confirm')
  if (confirm) confirm.click()
  return Boolean(confirm)
}

/** The ready-made fields stop the browser from submitting a form by Enter. */
function submitForm(target: HTMLElement): boolean {
  const button = target.matches('input') && target.closest('form')?.querySelector<HTMLElement>('[type=submit]')
  if (button) button.click()
  return Boolean(button)
}

/** Escape taps the closing button or the grey around the popup. If there is neither, Escape acts as the back key. */
function closePopup(): boolean {
  const popup = frontPopup()
  if (!popup) return false
  // in some questions both buttons start something, so Escape presses neither
  const asks = popup.querySelector('.van-dialog__cancel')
  const closing = popup.querySelector('.van-picker__cancel, .van-action-sheet__cancel, .van-dialog__confirm')
  const beside = popup.previousElementSibling?.matches('.van-overlay[role=button]') && popup.previousElementSibling
  const way = !asks && (closing ?? beside)
  if (way) (way as HTMLElement).click()
  else dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
  return true
}

/** In these groups arrow keys choose the next item. A tab only gets the focus: choosing it might open a page. */
const groups = [
  { all: '[role=radiogroup]', one: '[role=radio]', chooses: true },
  { all: '.van-picker-column', one: '.van-picker-column__item', chooses: true },
  { all: '[role=tablist]', one: '[role=tab]', chooses: false },
]

function moveByArrow(target: HTMLElement, step: 1 | -1): boolean {
  const group = groups.find(({ one }) => target.matches(one))
  if (group) {
    const all = [...target.closest(group.all)!.querySelectorAll<HTMLElement>(group.one)]
    const next = all[all.indexOf(target) + step]
    if (next && group.chooses) next.click()
    if (next) focusOn(next)
    return true
  }
  const popup = target.matches('input, textarea') ? undefined : frontPopup()
  if (popup) moveFocus(popup, step)
  return popup !== undefined
}
