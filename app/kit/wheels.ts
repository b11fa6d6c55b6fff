/**
 * The wheels of pickers come from Vant, and turn only under a finger. With this file the user can also turn them by
 * mouse, and type a date.
 */
import { toast } from './dialogs.ts'
import { focusOn } from './popups.ts'

const ITEM = '.van-picker-column__item'
const wheelOf = (target: EventTarget | null) => (target as Element).closest<HTMLElement>('.van-picker-column')

export function turnWheelsByMouse() {
  // only the wheels of pickers listen for the mouse wheel: if the whole window did, all scrolling would be slower
  addEventListener('mouseover', ({ target }) =>
    wheelOf(target)?.addEventListener('wheel', turnByMouse, { passive: false }),
  )
  addEventListener('pointerdown', dragWheel)
}

/** A flicked wheel rolls on for a second. When the user touches another one, the rolling one jumps to its goal. */
export function stopSpinningWheels() {
  addEventListener(
    'pointerdown',
    ({ target }) => {
      const wheels = (target as Element).closest('.van-popup')?.querySelectorAll('.van-picker-column__wrapper') ?? []
      for (const wheel of wheels)
        if (wheel.parentElement !== wheelOf(target)) wheel.dispatchEvent(new Event('transitionend'))
    },
    true,
  )
}

/** One notch of a mouse wheel, or this number of pixels on a touchpad, turns the picker by one item. */
const NOTCH = 40
let notchesTurned = 0

function turnByMouse(event: WheelEvent) {
  event.preventDefault()
  const notches = event.deltaMode ? event.deltaY : event.deltaY / NOTCH
  notchesTurned += Math.min(Math.max(notches, -1), 1)
  if (Math.abs(notchesTurned) < 1) return
  const items = [...wheelOf(event.target)!.querySelectorAll<HTMLElement>(ITEM)]
  items[items.findIndex((item) => item.matches(`${ITEM}--selected`)) + Math.sign(notchesTurned)]?.click()
  notchesTurned = 0
}

function dragWheel(event: PointerEvent) {
  const wheel = wheelOf(event.target)
  if (!wheel || event.pointerType !== 'mouse' || event.button) return
  const touch =
    (type: string) =>
    ({ clientX, clientY }: PointerEvent) =>
      void wheel.dispatchEvent(
        Object.assign(new Event(type, { cancelable: true }), { touches: [{ clientX, clientY }] }),
      )
  const move = touch('touchmove')
  touch('touchstart')(event)
  addEventListener('pointermove', move)
  const end = (last: PointerEvent) => {
    removeEventListener('pointermove', move)
    touch('touchend')(last)
  }
  addEventListener('pointerup', end, { once: true })
}

let lastTyped = { wheel: undefined as Element | undefined, digits: '' }

/**
 * The user types 2026-6-5 8:30 or 202606050830. The next wheel gets the focus after a sign such as a dash, and as soon
 * as a number has all its digits.
 */
export function typeOn(target: Element, key: string): boolean {
  const wheel = wheelOf(target)
  const isDigit = /^\d$/.test(key)
  if (!wheel || !(isDigit || /^[-./: ]$/.test(key))) return false
  const earlierDigits = lastTyped.wheel === wheel ? lastTyped.digits : ''
  const digits = isDigit ? earlierDigits + key : earlierDigits
  const items = [...wheel.querySelectorAll<HTMLElement>(ITEM)]
  const isFull = !isDigit || digits.length === items[0]?.textContent!.length
  const exact = digits && items.find(({ textContent }) => Number(textContent) === Number(digits))
  const chosen = exact || (digits && isFull && nearest(items, digits))
  if (chosen) {
    chosen.click()
    focusOn(chosen)
  }
  lastTyped = { wheel, digits: isFull ? '' : digits }
  if (isFull && chosen) focusNextWheel(wheel)
  return true
}

/** For a 30th of February the wheel takes the nearest day, and a message says so. */
function nearest(items: HTMLElement[], digits: string): HTMLElement | undefined {
  const away = ({ textContent }: HTMLElement) => Math.abs(Number(textContent) - Number(digits))
  // a wheel of names has no numbers
  const [item] = items.filter((one) => !Number.isNaN(away(one))).sort((one, other) => away(one) - away(other))
  if (item) toast(`没有${digits}，改为${item.textContent}`)
  return item
}

/** The next wheel may be on another tab of the popup, as the hours are. */
function focusNextWheel(wheel: HTMLElement) {
  const wheels = [...wheel.closest('.van-popup')!.querySelectorAll<HTMLElement>('.van-picker-column')]
  const next = wheels[wheels.indexOf(wheel) + 1]
  const panel = next?.closest('[role=tabpanel]')
  if (panel && !panel.contains(wheel)) document.getElementById(panel.getAttribute('aria-labelledby')!)?.click()
  const item = next?.querySelector<HTMLElement>(`${ITEM}--selected`)
  if (item) focusOn(item)
}
