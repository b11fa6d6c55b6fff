/**
 * People tap again where nothing seems to happen, and mean the same thing as before. What has come under the finger
 * meanwhile they have not read yet: where it stores, empties, chooses or closes something, the second tap does nothing.
 */
import type { Directive } from 'vue'
import { later } from './life.ts'

/** Two taps are in one place when they are no farther apart, in pixels. */
const NEAR = 24
/** So long it takes to read what has come, in milliseconds, and to see what one was looking for. */
const UNREAD = 1500
const UNSEEN = 1000
/** Nobody notices faster that something else stands there. */
const SUDDEN = 250
/** How often the place of the last tap is looked at, and how long for: a slow line takes its time. */
const OFTEN = 100
const LONG = 20_000

/**
 * What only leads on is followed as fast as people like. `data-decides` marks what does more than that, and `data-leads`
 * a button that does not.
 */
const decides =
  '.van-popup, .van-button:not([data-leads]), [role=switch], [role=checkbox], [role=radio], [data-decides]'
/** What is seen at a glance can be meant sooner: the grey that closes what lies over the page, and rows to choose from. */
const decidesSoon = '.van-overlay, [data-decides=soon]'
/** What a finger takes for one thing. The items of a wheel pass under it, as often as it taps the next one. */
const things = 'a, button, label, article, [role], [tabindex]'
const wheel = '.van-picker-column'

/** One question after the other is asked by the same buttons: what they mean is in its words. */
type Thing = Element | string | null

interface Tap {
  x: number
  y: number
  at: number
  thing: Thing
  /** What lies there now, and since when. */
  now: Thing
  since: number
}

let last: Tap | undefined
let watching: ReturnType<typeof setInterval>

export function ignoreSecondTaps() {
  let isIgnored = false
  const touched = (event: PointerEvent) => {
    isIgnored = last !== undefined && isSecond(last, event)
    // whoever scrolls or rests his finger has looked
    if (!isIgnored) forget()
  }
  const tapped = (event: MouseEvent) => {
    // keys, and the tools of people who hear the page, touch no place
    if (!event.detail) return
    if (!isIgnored) return event.type === 'click' && remember(event)
    event.stopPropagation()
    event.preventDefault()
  }
  addEventListener('pointerdown', touched, true)
  // the finger scrolls
  addEventListener('pointercancel', forget, true)
  // whoever is typing goes on
  addEventListener('mousedown', tapped, true)
  addEventListener('click', tapped, true)
  // whoever types or turns his mouse's wheel has moved on
  addEventListener('input', forget, true)
  addEventListener('wheel', forget, { capture: true, passive: true })
}

function isSecond(tap: Tap, { target, clientX, clientY, timeStamp }: PointerEvent): boolean {
  look()
  const touched = target as Element
  if (tap.now === tap.thing || thingOf(touched) === tap.thing) return false
  if (Math.hypot(clientX - tap.x, clientY - tap.y) > NEAR) return false
  // what has come just now has come after the finger: that time is below zero
  const isNewerThan = (wait: number) => timeStamp - tap.since < wait
  if (touched.closest(decidesSoon)) return isNewerThan(UNSEEN)
  return touched.closest(decides) !== null && isNewerThan(UNREAD)
}

function remember({ target, clientX: x, clientY: y, timeStamp: at }: MouseEvent) {
  forget()
  const thing = thingOf(target as Element)
  last = { x, y, at, thing, now: thing, since: at }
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
  element?.closest('.van-dialog')?.textContent ?? element?.closest(wheel) ?? element?.closest(things) ?? element

const values = new WeakMap<Element, unknown>()

/**
 * `v-pause-taps`: whenever its value changes, the element shows something else, which no finger can mean at once. With
 * `v-pause-taps.new` neither can it mean the element when that has just come.
 */
export const pauseTaps: Directive<HTMLElement, unknown, 'new'> = (element, { value, oldValue, modifiers }) => {
  if (value === oldValue || (oldValue === undefined && !modifiers.new)) return
  values.set(element, value)
  element.dataset.new = ''
  later(SUDDEN, () => {
    if (values.get(element) === value) delete element.dataset.new
  })
}
