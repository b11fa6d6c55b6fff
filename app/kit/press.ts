/** `v-press`: the handler runs when a finger has rested on the element. The tap that ends the rest counts for nothing. */
import type { Directive } from 'vue'

const REST = 500
/** A finger that moved further wants to scroll. */
const STILL = 10

type Handler = () => void
const handlers = new WeakMap<HTMLElement, Handler>()

export const press: Directive<HTMLElement, Handler> = {
  mounted(element, { value }) {
    handlers.set(element, value)
    let timer: ReturnType<typeof setTimeout> | undefined
    let start = { x: 0, y: 0 }
    let pressed = false
    const stop = () => clearTimeout(timer)

    element.addEventListener('pointerdown', ({ clientX, clientY, button }) => {
      pressed = false
      if (button !== 0) return
      start = { x: clientX, y: clientY }
      stop()
      timer = setTimeout(() => {
        pressed = true
        handlers.get(element)?.()
      }, REST)
    })
    element.addEventListener('pointermove', ({ clientX, clientY }) => {
      if (Math.hypot(clientX - start.x, clientY - start.y) > STILL) stop()
    })
    for (const end of ['pointerup', 'pointercancel', 'pointerleave']) element.addEventListener(end, stop)
    // the browser's own menu would open over ours
    element.addEventListener('contextmenu', (event) => event.preventDefault())
    element.addEventListener(
      'click',
      (event) => {
        if (!pressed) return
        pressed = false
        event.stopPropagation()
        event.preventDefault()
      },
      true,
    )
  },
  updated(element, { value }) {
    handlers.set(element, value)
  },
  unmounted(element) {
    handlers.delete(element)
  },
}
