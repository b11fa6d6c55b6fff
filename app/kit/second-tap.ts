/**
 * A user who thinks that nothing happens taps again, and means the same thing. If something else has come under his
 * finger meanwhile, he has not read it yet: the second tap must not store, empty, choose or close it.
 */
import type { Directive } from 'vue'
import { later } from './life.ts'

/** Two taps within so many pixels are in one place. */
const NEAR = 24
/** The milliseconds that a user needs to read something new, and to recognise something that he expects. */
const UNREAD = 1500
const UNSEEN = 1000
/** Until something has stood there for so many milliseconds, no user has noticed it. */
const SUDDEN = 250
/** How often the app looks at the place of the last tap, and for how long: a slow network takes its time. */
const OFTEN = 100
const LONG = 20_000

/** What a second tap must not press. `data-decides` adds an element; `data-leads` excepts a button that only opens. */
const decides =
  '.van-popup, .van-button:not([data-leads]), [role=switch], [role=checkbox], [role=radio], [data-decides]'
/** The user knows these at a glance: the grey around a popup, an arrow that closes a list, and rows to choose from. */
const decidesSoon = '.van-overlay, [aria-expanded=true], [data-decides=soon]'
/** What a user takes for one thing. So is a whole wheel of a picker, whichever of its items lies under his finger. */
const things = 'a, button, label, article, [role], [tabindex]'
const wheel = '.van-picker-column'

/** What the user means by a tap: an element, or a text that several share, as all back arrows do by `data-means`. */
type Thing = Element | string | null

interface Tap {
  x: number
  y: number
  at: number
  thing: Thing
  /** All elements that lay under the finger, also those that something covered. */
  seen: Element[]
  /** What lies there now, and since when. */
  now: Thing
  since: number
}

let last: Tap | undefined
let watching: ReturnType<typeof setInterval>

export function ignoreSecondTaps() {
  let isIgnored = false
  let meant: Thing
  const touched = (event: PointerEvent) => {
    meant = thingOf(event.target as Element)
    isIgnored = last !== undefined && isSecond(last, event)
    // a user who taps elsewhere, or later, has looked
    if (!isIgnored) forget()
  }
  const tapped = (event: MouseEvent) => {
    // a click by a key or a screen reader has no place, and is never ignored
    if (!event.detail) return
    const target = event.target as Element
    // a busy phone may already show something else when it reports the tap: the user has not meant that
    if (thingOf(target) !== meant && target.closest(`${decides}, ${decidesSoon}`)) isIgnored = true
    if (!isIgnored) return event.type === 'click' && remember(event)
    event.stopPropagation()
    event.preventDefault()
  }
  addEventListener('pointerdown', touched, true)
  // the browser reports this when the user begins to scroll
  addEventListener('pointercancel', forget, true)
  // a `mousedown` would take the focus from the field in which the user is typing
  addEventListener('mousedown', tapped, true)
  addEventListener('click', tapped, true)
  // a user who types or turns the wheel of his mouse has looked
  addEventListener('input', forget, true)
  addEventListener('wheel', forget, { capture: true, passive: true })
}

function isSecond(tap: Tap, { target, clientX, clientY, timeStamp }: PointerEvent): boolean {
  look()
  const touched = target as Element
  if (tap.now === tap.thing || thingOf(touched) === tap.thing) return false
  if (Math.hypot(clientX - tap.x, clientY - tap.y) > NEAR) return false
  // the difference is below zero if the thing has come since the finger went down
  const isNewerThan = (wait: number) => timeStamp - tap.since < wait
  if (touched.closest(decidesSoon)) return isNewerThan(UNSEEN)
  if (!touched.closest(decides)) return false
  // a popup has closed, and what it covered is known to the user
  return tap.seen.includes(touched) ? isNewerThan(UNSEEN) || timeStamp - tap.at < UNREAD : isNewerThan(UNREAD)
}

function remember({ target, clientX: x, clientY: y, timeStamp: at }: MouseEvent) {
  forget()
  const thing = thingOf(target as Element)
  last = { x, y, at, thing, seen: document.elementsFromPoint(x, y), now: thing, since: at }
  watching = setInterval(look, OFTEN)
}

function look() {
  const at = performance.now()
  const now = thingOf(document.elementFromPoint(last!.x, last!.y))
  if (now !== last!.now) Object.assign(last!, { now, since: at })
  else if (at - last!.at > LONG) forget()
}

function forget() {
  clearInterval(watching)
  last = undefined
}

const thingOf = (element: Element | null): Thing =>
  element?.closest('.van-dialog')?.textContent ??
  element?.closest('[aria-expanded]')?.ariaExpanded ??
  element?.closest<HTMLElement>('[data-means]')?.dataset.means ??
  element?.closest(wheel) ??
  element?.closest(things) ??
  element

const values = new WeakMap<Element, unknown>()

/** `v-pause-taps`: when its value changes, the element takes no taps for a moment; with `.new` also when it appears. */
export const pauseTaps: Directive<HTMLElement, unknown, 'new'> = (element, { value, oldValue, modifiers }) => {
  if (value === oldValue || (oldValue === undefined && !modifiers.new)) return
  values.set(element, value)
  element.dataset.new = ''
  later(SUDDEN, () => {
    if (values.get(element) === value) delete element.dataset.new
  })
}
