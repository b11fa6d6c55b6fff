/** The ready-made controls answer only to fingers. Here users with a keyboard get the keys that they expect. */
import { allowPinches, focusOn, keepFocusInPopups, frontPopup, moveFocus, isVisible, isInWheel } from './popups.ts'
import { turnWheelsByMouse, stopSpinningWheels, typeOn } from './wheels.ts'

/** Whether the user has last moved by Tab, and not by a finger or a mouse. */
export const isUsingKeyboard = () => document.documentElement.classList.contains('by-keys')

/** A user who moves by keys is shown where he is (`app.css`). */
const show = (byKeys: boolean) => void document.documentElement.classList.toggle('by-keys', byKeys)

export function supportKeyboard() {
  const first = (event: KeyboardEvent) => {
    if (event.key === 'Tab') show(true)
    // Enter, held down, would also answer the question that it has opened
    const isHeld = event.repeat && event.key === 'Enter' && !(event.target as Element).matches('textarea')
    if (!isHeld || !(event.target as Element).closest('.van-popup, button')) return
    event.preventDefault()
    event.stopPropagation()
  }
  for (const half of ['keydown', 'keypress', 'keyup'] as const) addEventListener(half, stayInWindow, true)
  // heard before the spreadsheet (`sheetgrid-master`), which lets few keys through
  addEventListener('keydown', first, true)
  addEventListener('pointerdown', () => show(false), true)
  addEventListener('keydown', (event) => {
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'f' && finds()) event.preventDefault()
    if (event.defaultPrevented || event.isComposing || event.altKey || event.ctrlKey || event.metaKey) return
    const target = event.target as HTMLElement
    if (typeOn(target, event.key) || keys[event.key]?.(target, event)) event.preventDefault()
  })
  keepFocusInPopups(isUsingKeyboard)
  allowPinches()
  turnWheelsByMouse()
  stopSpinningWheels()
}

/** In which page or popup each key went down, by its `code`. */
const origins = new Map<string, Element | null>()

/** A key that goes down may open or close a question. The rest of its stroke must not write into what is then there. */
function stayInWindow(event: KeyboardEvent) {
  const here = (event.target as Element).closest('.van-popup, .page')
  if (event.type === 'keydown' && !event.repeat) return void origins.set(event.code, here)
  const origin = origins.get(event.code)
  if (!origin || origin === here) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** What each key does. True if it has done something: the browser then does nothing. */
const keys: Record<string, (target: HTMLElement, event: KeyboardEvent) => boolean> = {
  Enter: (target, { repeat }) =>
    !repeat && (confirms(target) || submits(target) || presses(target, `${pressed}, [role=link]`)),
  ' ': (target, { repeat }) => !repeat && presses(target, pressed),
  Escape: closes,
  Tab(_, { shiftKey }) {
    const popup = frontPopup()
    if (popup) moveFocus(popup, shiftKey ? -1 : 1)
    return popup !== undefined
  },
  ArrowDown: (target) => moves(target, 1),
  ArrowRight: (target) => moves(target, 1),
  ArrowUp: (target) => moves(target, -1),
  ArrowLeft: (target) => moves(target, -1),
}

/** Ctrl+F: the browser finds only rows that are drawn. A page that draws few of them has a search field of its own. */
function finds(): boolean {
  const search = [...document.querySelectorAll<HTMLInputElement>('[data-finds]')].find(isVisible)
  if (!search || frontPopup()) return false
  search.focus()
  search.select()
  return true
}

const pressed = ['button', 'checkbox', 'radio', 'switch', 'tab'].map((role) => `[role=${role}]`).join()

/** Clicks a control that only looks like a button. Real buttons and links are pressed by the browser itself. */
function presses(target: HTMLElement, which: string): boolean {
  const hasNoPress = target.matches(which) && !target.matches('button, a')
  if (hasNoPress) target.click()
  return hasNoPress
}

/** Enter on a wheel or a question presses the confirming button. */
function confirms(target: HTMLElement): boolean {
  const isHere = isInWheel(target) || target.matches('.van-dialog')
  const popup = isHere && target.closest('.van-popup')
  const confirm = popup && popup.querySelector<HTMLElement>('.van-picker__confirm, .van-dialog__confirm')
  if (confirm) confirm.click()
  return Boolean(confirm)
}

/** Enter in a field of one line submits the form: the ready-made fields stop the browser from doing it. */
function submits(target: HTMLElement): boolean {
  const button = target.matches('input') && target.closest('form')?.querySelector<HTMLElement>('[type=submit]')
  if (button) button.click()
  return Boolean(button)
}

/** Escape presses the cancelling button, or taps beside the popup. Without either it does what the back key does. */
function closes(): boolean {
  const popup = frontPopup()
  if (!popup) return false
  // the left button of a question may do something, so Escape does not press it
  const asks = popup.querySelector('.van-dialog__cancel')
  const refusal = popup.querySelector('.van-picker__cancel, .van-action-sheet__cancel, .van-dialog__confirm')
  const beside = popup.previousElementSibling?.matches('.van-overlay[role=button]') && popup.previousElementSibling
  const way = !asks && (refusal ?? beside)
  if (way) (way as HTMLElement).click()
  else dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
  return true
}

/** Arrow keys move within these groups, and choose what they reach; but not a tab, which might open a page. */
const groups = [
  { all: '[role=radiogroup]', one: '[role=radio]', chooses: true },
  { all: '.van-picker-column', one: '.van-picker-column__item', chooses: true },
  { all: '[role=tablist]', one: '[role=tab]', chooses: false },
]

function moves(target: HTMLElement, step: 1 | -1): boolean {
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
