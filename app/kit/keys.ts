/** The ready-made controls know fingers only: here they learn the keys that people expect of them. */
import { followPinches, focusOn, followPopups, frontPopup, moveFocus, isDrawn, isInWheel } from './popups.ts'
import { followMouse, followThrows, typeOn } from './wheels.ts'

/** Whether the user has last gone by Tab, and not by a finger or a mouse. */
export const isByKeys = () => document.documentElement.classList.contains('by-keys')

/** Whoever goes by keys sees where he is (`app.css`); whoever touches knows it. */
const show = (byKeys: boolean) => void document.documentElement.classList.toggle('by-keys', byKeys)

export function followKeys() {
  const first = (event: KeyboardEvent) => {
    if (event.key === 'Tab') show(true)
    // a key that is held down would answer the question that its first stroke has brought up
    const isHeld = event.repeat && event.key === 'Enter' && !(event.target as Element).matches('textarea')
    if (!isHeld || !(event.target as Element).closest('.van-popup, button')) return
    event.preventDefault()
    event.stopPropagation()
  }
  for (const half of ['keydown', 'keypress', 'keyup'] as const) addEventListener(half, stayInWindow, true)
  // a sheet keeps most keys to itself
  addEventListener('keydown', first, true)
  addEventListener('pointerdown', () => show(false), true)
  addEventListener('keydown', (event) => {
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'f' && finds()) event.preventDefault()
    if (event.defaultPrevented || event.isComposing || event.altKey || event.ctrlKey || event.metaKey) return
    const target = event.target as HTMLElement
    if (typeOn(target, event.key) || keys[event.key]?.(target, event)) event.preventDefault()
  })
  followPopups(isByKeys)
  followPinches()
  followMouse()
  followThrows()
}

/** The window in which each key went down. */
const origins = new Map<string, Element | null>()

/**
 * A key that closes a question or opens one does so with its first half: the second half, and what follows while it is
 * held down, must not write into what has the focus by then.
 */
function stayInWindow(event: KeyboardEvent) {
  const here = (event.target as Element).closest('.van-popup, .page')
  if (event.type === 'keydown' && !event.repeat) return void origins.set(event.code, here)
  const origin = origins.get(event.code)
  if (!origin || origin === here) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** What each key does; true when it has done something. */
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

/** The browser finds what is drawn: a page that draws only what is near the screen marks a search of its own. */
function finds(): boolean {
  const search = [...document.querySelectorAll<HTMLInputElement>('[data-finds]')].find(isDrawn)
  if (!search || frontPopup()) return false
  search.focus()
  search.select()
  return true
}

const pressed = ['button', 'checkbox', 'radio', 'switch', 'tab'].map((role) => `[role=${role}]`).join()

/** Browsers press their own buttons. */
function presses(target: HTMLElement, which: string): boolean {
  const isOurs = target.matches(which) && !target.matches('button, a')
  if (isOurs) target.click()
  return isOurs
}

/** A wheel stands already where it was turned to. */
function confirms(target: HTMLElement): boolean {
  const isHere = isInWheel(target) || target.matches('.van-dialog')
  const popup = isHere && target.closest('.van-popup')
  const confirm = popup && popup.querySelector<HTMLElement>('.van-picker__confirm, .van-dialog__confirm')
  if (confirm) confirm.click()
  return Boolean(confirm)
}

/** The ready-made text fields keep this key from their form. */
function submits(target: HTMLElement): boolean {
  const button = target.matches('input') && target.closest('form')?.querySelector<HTMLElement>('[type=submit]')
  if (button) button.click()
  return Boolean(button)
}

/** The way out that a finger has: a button, or a touch beside it. Else that of the back key, which closes all there is. */
function closes(): boolean {
  const popup = frontPopup()
  if (!popup) return false
  // the left button of a question may do something
  const asks = popup.querySelector('.van-dialog__cancel')
  const refusal = popup.querySelector('.van-picker__cancel, .van-action-sheet__cancel, .van-dialog__confirm')
  const beside = popup.previousElementSibling?.matches('.van-overlay[role=button]') && popup.previousElementSibling
  const way = !asks && (refusal ?? beside)
  if (way) (way as HTMLElement).click()
  else dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
  return true
}

/** Of these one is chosen, by going there; a tab waits to be pressed, since it may open a page. */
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
