/** A user who thinks that nothing has happened taps again. That tap must not press what has come there meanwhile. */
import type { Directive } from 'vue'
import { later } from './life.ts'

const SAME_PLACE = 24
const TIME_TO_READ = 1500
const TIME_TO_RECOGNISE = 1000
const TIME_TO_NOTICE = 250
/** How often, and how long, the app watches the place of a tap: in a slow network a page comes late. */
const WATCH_EVERY = 100
const WATCH_FOR = 20_000

/** A second tap must not press these. Buttons with `data-opens-page` may take it: they change nothing. */
const decidingControls =
  '.van-popup, .van-button:not([data-opens-page]), [role=switch], [role=checkbox], [role=radio], [data-ignores-second-tap]'
/**
 * The user recognises these quickly, so they ignore a second tap for a shorter time: the grey around a popup, the arrow
 * that closes a list, and others such as the back arrow.
 */
const knownAtAGlance = '.van-overlay, [aria-expanded=true], [data-ignores-second-tap=briefly]'
/** A tap on a part of such an element, for example on the icon in a button, counts as a tap on the whole element. */
const things = 'a, button, label, article, [role], [tabindex]'
const wheel = '.van-picker-column'

/** The element that the user has tapped, or its meaning as a text: the back arrows of all pages are one thing, 返回. */
type Thing = Element | string | null

interface Tap {
  x: number
  y: number
  at: number
  thing: Thing
  /** All elements under the finger, also the covered ones. */
  seen: Element[]
  thingNow: Thing
  changedAt: number
}

let lastTap: Tap | undefined
let watching: ReturnType<typeof setInterval>

export function ignoreSecondTaps() {
  let isIgnored = false
  let touchedThing: Thing
  const touched = (event: PointerEvent) => {
    touchedThing = thingOf(event.target as Element)
    isIgnored = lastTap !== undefined && isSecond(lastTap, event)
    // a user who taps elsewhere, or later, has noticed what changed
    if (!isIgnored) forget()
  }
  const tapped = (event: MouseEvent) => {
    // a click by a key or a screen reader has no place, and is never ignored
    if (!event.detail) return
    const target = event.target as Element
    // a busy phone may already show something else when it reports the tap: the user has not meant that
    if (thingOf(target) !== touchedThing && target.closest(`${decidingControls}, ${knownAtAGlance}`)) isIgnored = true
    if (!isIgnored) return event.type === 'click' && remember(event)
    event.stopPropagation()
    event.preventDefault()
  }
  addEventListener('pointerdown', touched, true)
  // the focus moves on `mousedown`: an ignored tap must leave it in the field where the user types
  addEventListener('mousedown', tapped, true)
  addEventListener('click', tapped, true)
  // a user who scrolls (`pointercancel`, `wheel`) or types has noticed what changed
  addEventListener('pointercancel', forget, true)
  addEventListener('input', forget, true)
  addEventListener('wheel', forget, { capture: true, passive: true })
}

function isSecond(tap: Tap, { target, clientX, clientY, timeStamp }: PointerEvent): boolean {
  look()
  const touched = target as Element
  if (tap.thingNow === tap.thing || thingOf(touched) === tap.thing) return false
  if (Math.hypot(clientX - tap.x, clientY - tap.y) > SAME_PLACE) return false
  // the thing may have come after the finger went down: then the difference is below zero
  const isNewerThan = (wait: number) => timeStamp - tap.changedAt < wait
  if (touched.closest(knownAtAGlance)) return isNewerThan(TIME_TO_RECOGNISE)
  if (!touched.closest(decidingControls)) return false
  // if the user saw this element before a popup covered it, he recognises it sooner than a new one
  return tap.seen.includes(touched)
    ? isNewerThan(TIME_TO_RECOGNISE) || timeStamp - tap.at < TIME_TO_READ
    : isNewerThan(TIME_TO_READ)
}

function remember({ target, clientX: x, clientY: y, timeStamp: at }: MouseEvent) {
  forget()
  const thing = thingOf(target as Element)
  lastTap = { x, y, at, thing, seen: document.elementsFromPoint(x, y), thingNow: thing, changedAt: at }
  watching = setInterval(look, WATCH_EVERY)
}

function look() {
  const at = performance.now()
  const thingNow = thingOf(document.elementFromPoint(lastTap!.x, lastTap!.y))
  if (thingNow !== lastTap!.thingNow) Object.assign(lastTap!, { thingNow, changedAt: at })
  else if (at - lastTap!.at > WATCH_FOR) forget()
}

function forget() {
  clearInterval(watching)
  lastTap = undefined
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
  later(TIME_TO_NOTICE, () => {
    if (values.get(element) === value) delete element.dataset.new
  })
}
