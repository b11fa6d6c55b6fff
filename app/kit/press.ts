/**
 * `v-press`: the handler runs when a finger has rested on the element, by the right button of a mouse, and by the key for
 * menus. With `v-press.touch` it leaves the mouse alone.
 */
import type { Directive } from 'vue'

const REST = 500
/** A finger that moved further wants to scroll. */
const STILL = 10
/** Browsers make a tap of the release at once. */
const AT_ONCE = 50

type Handler = () => void
const handlers = new WeakMap<HTMLElement, Handler>()

export const asksForMenu = ({ key, shiftKey }: KeyboardEvent) => key === 'ContextMenu' || (shiftKey && key === 'F10')

export const press: Directive<HTMLElement, Handler, 'touch'> = {
  mounted(element, { value, modifiers }) {
    handlers.set(element, value)
    let timer: ReturnType<typeof setTimeout> | undefined
    let start = { x: 0, y: 0, at: Infinity }
    const stop = () => {
      clearTimeout(timer)
      start.at = Infinity
    }
    const rested = (isLifted = false) => {
      stop()
      const handler = handlers.get(element)
      // of what has gone meanwhile nobody hears when the finger is lifted: the next tap would be ignored
      if (!handler) return
      ignoreRelease(isLifted)
      handler()
    }

    element.addEventListener('pointerdown', ({ clientX, clientY, button, pointerType, timeStamp }) => {
      if (button !== 0 || (modifiers.touch && pointerType === 'mouse')) return
      stop()
      start = { x: clientX, y: clientY, at: timeStamp }
      timer = setTimeout(rested, REST)
    })
    // a phone that was busy hears of both at once
    element.addEventListener('pointerup', ({ timeStamp }) => {
      if (timeStamp - start.at >= REST) rested(true)
    })
    element.addEventListener('pointermove', ({ clientX, clientY }) => {
      if (Math.hypot(clientX - start.x, clientY - start.y) > STILL) stop()
    })
    for (const end of ['pointerup', 'pointercancel', 'pointerleave']) element.addEventListener(end, stop)
    element.addEventListener('keydown', (event) => {
      if (!asksForMenu(event)) return
      event.preventDefault()
      event.stopPropagation()
      handlers.get(element)?.()
    })
    element.addEventListener('contextmenu', (event) => {
      // the browser's own menu would open over ours
      event.preventDefault()
      // a finger that rests brings this event, too, and some mice have a single button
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

/** The release of a finger that has rested is no tap, neither on the element nor on what has come under it since. */
function ignoreRelease(isLifted: boolean) {
  const ending = new AbortController()
  const once = { capture: true, signal: ending.signal }
  const ignore = (event: Event) => {
    event.stopPropagation()
    event.preventDefault()
    ending.abort()
  }
  const end = () => void setTimeout(() => ending.abort(), AT_ONCE)
  addEventListener('click', ignore, once)
  if (isLifted) end()
  else for (const lifted of ['pointerup', 'pointercancel']) addEventListener(lifted, end, once)
}
