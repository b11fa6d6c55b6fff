/** `v-long-press` calls a function after a long press, a right click or the menu key. `.touch` leaves out the mouse. */
import type { Directive } from 'vue'

const LONG_PRESS = 500
const SCROLLS_AFTER = 10
const TAP_FOLLOWS_WITHIN = 50

type Handler = () => void
const handlers = new WeakMap<HTMLElement, Handler>()

export const asksForMenu = ({ key, shiftKey }: KeyboardEvent) => key === 'ContextMenu' || (shiftKey && key === 'F10')

export const longPress: Directive<HTMLElement, Handler, 'touch'> = {
  mounted(element, { value, modifiers }) {
    handlers.set(element, value)
    let timer: ReturnType<typeof setTimeout> | undefined
    let start = { x: 0, y: 0, at: Infinity }
    const stop = () => {
      clearTimeout(timer)
      start.at = Infinity
    }
    const pressedLong = (isLifted = false) => {
      stop()
      const handler = handlers.get(element)
      // If the element has left the page, it has no handler. `ignoreRelease` could then swallow the user's next tap.
      if (!handler) return
      ignoreRelease(isLifted)
      handler()
    }

    element.addEventListener('pointerdown', ({ clientX, clientY, button, pointerType, timeStamp }) => {
      if (button !== 0 || (modifiers.touch && pointerType === 'mouse')) return
      stop()
      start = { x: clientX, y: clientY, at: timeStamp }
      timer = setTimeout(pressedLong, LONG_PRESS)
    })
    // a busy phone may report the touch and its end together, before the timer has run
    element.addEventListener('pointerup', ({ timeStamp }) => {
      if (timeStamp - start.at >= LONG_PRESS) pressedLong(true)
    })
    element.addEventListener('pointermove', ({ clientX, clientY }) => {
      if (Math.hypot(clientX - start.x, clientY - start.y) > SCROLLS_AFTER) stop()
    })
    for (const end of ['pointerup', 'pointercancel', 'pointerleave']) element.addEventListener(end, stop)
    element.addEventListener('keydown', (event) => {
      if (!asksForMenu(event)) return
      event.preventDefault()
      event.stopPropagation()
      handlers.get(element)?.()
    })
    element.addEventListener('contextmenu', (event) => {
      // the browser's own menu would cover ours
      event.preventDefault()
      // only a right click, or a click with Ctrl, counts here: a long press brings this event, too
      if (modifiers.touch || !(event.button === 2 || event.ctrlKey)) return
      stop()
      handlers.get(element)?.()
    })
  },
  updated(element, { value }) {
    handlers.set(element, value)
  },
  unmounted(element) {
    handlers.delete(element)
  },
}

/** Ignores the tap that the browser reports when the user lifts his finger after a long press. */
function ignoreRelease(isLifted: boolean) {
  const options = { capture: true }
  const ignore = (event: Event) => {
    event.stopPropagation()
    event.preventDefault()
    stop()
  }
  const stop = () => removeEventListener('click', ignore, options)
  const end = () => void setTimeout(stop, TAP_FOLLOWS_WITHIN)
  addEventListener('click', ignore, options)
  if (isLifted) end()
  else for (const lifted of ['pointerup', 'pointercancel']) addEventListener(lifted, end, { ...options, once: true })
}
