/** The wheels of pickers turn only under a finger. Here a mouse turns them, too, and the user can type a date. */
import { toast } from './dialogs.ts'
import { focusOn } from './popups.ts'

const ITEM = '.van-picker-column__item'
const wheelOf = (target: EventTarget | null) => (target as Element).closest<HTMLElement>('.van-picker-column')

export function turnWheelsByMouse() {
  // a listener for the whole window would slow down all scrolling
  addEventListener('mouseover', ({ target }) => wheelOf(target)?.addEventListener('wheel', roll, { passive: false }))
  addEventListener('pointerdown', dragWheel)
}

/** A flicked wheel turns for a second. If the user touches the next one meanwhile, it jumps to where it would stop. */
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

/** One notch of a mouse turns a wheel by one item, and so do so many pixels of a touchpad. */
const NOTCH = 40
let rolled = 0

function roll(event: WheelEvent) {
  event.preventDefault()
  const notches = event.deltaMode ? event.deltaY : event.deltaY / NOTCH
  rolled += Math.min(Math.max(notches, -1), 1)
  if (Math.abs(rolled) < 1) return
  const items = [...wheelOf(event.target)!.querySelectorAll<HTMLElement>(ITEM)]
  items[items.findIndex((item) => item.matches(`${ITEM}--selected`)) + Math.sign(rolled)]?.click()
  rolled = 0
}

/** Dragged with a mouse, a wheel turns as under a finger. */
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

/** The digits that the user has typed on a wheel. */
let typed = { wheel: undefined as Element | undefined, digits: '' }

/** The user types 2026-6-5 8:30 or 202606050830: a sign, or the last digit that fits a wheel, leads to the next one. */
export function typeOn(target: Element, key: string): boolean {
  const wheel = wheelOf(target)
  const isDigit = /^\d$/.test(key)
  if (!wheel || !(isDigit || /^[-./: ]$/.test(key))) return false
  const before = typed.wheel === wheel ? typed.digits : ''
  const digits = isDigit ? before + key : before
  const items = [...wheel.querySelectorAll<HTMLElement>(ITEM)]
  const isFull = !isDigit || digits.length === items[0]?.textContent!.length
  const named = digits && items.find(({ textContent }) => Number(textContent) === Number(digits))
  const meant = named || (digits && isFull && nearest(items, digits))
  if (meant) {
    meant.click()
    focusOn(meant)
  }
  typed = { wheel, digits: isFull ? '' : digits }
  if (isFull && meant) goOnFrom(wheel)
  return true
}

/** The user has typed a 30th of February: the wheel takes the nearest day, and a message tells him so. */
function nearest(items: HTMLElement[], digits: string): HTMLElement | undefined {
  const away = ({ textContent }: HTMLElement) => Math.abs(Number(textContent) - Number(digits))
  // a wheel of names has no numbers, and so no nearest one
  const [item] = items.filter((one) => !Number.isNaN(away(one))).sort((one, other) => away(one) - away(other))
  if (item) toast(`没有${digits}，改为${item.textContent}`)
  return item
}

/** Moves the focus to the next wheel. It may be on another tab of the popup, as that of the hours is. */
function goOnFrom(wheel: HTMLElement) {
  const wheels = [...wheel.closest('.van-popup')!.querySelectorAll<HTMLElement>('.van-picker-column')]
  const next = wheels[wheels.indexOf(wheel) + 1]
  const panel = next?.closest('[role=tabpanel]')
  if (panel && !panel.contains(wheel)) document.getElementById(panel.getAttribute('aria-labelledby')!)?.click()
  const item = next?.querySelector<HTMLElement>(`${ITEM}--selected`)
  if (item) focusOn(item)
}
