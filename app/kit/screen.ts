import { reactive } from 'vue'

/** The app's layout has a unit of its own: 750 of them are as wide as the screen. */
const WIDEST = 960
const USUAL_WIDTH = 375

const layout = reactive({ unit: 0.5 })

export function followScreenWidth() {
  const measure = () => {
    layout.unit = (innerWidth > WIDEST ? USUAL_WIDTH : innerWidth) / 750
    document.documentElement.style.setProperty('--rpx', `${layout.unit}px`)
  }
  measure()
  addEventListener('resize', measure)
}

/** A length in that unit, for computed styles. Style sheets write `30rpx`. */
export const rpx = (length: number) => `calc(${length} * var(--rpx))`

/** The same in pixels, for drawings. It changes with the screen. */
export const pixels = (length: number) => Math.round(length * layout.unit)

/** How wide a Chinese letter is here: wider for users who have set a larger type, and 0 if nothing is laid out. */
export function letterIn(host: HTMLElement) {
  host.insertAdjacentHTML('beforeend', `<span>${'国'.repeat(10)}</span>`)
  const probe = host.lastElementChild!
  const { width } = probe.getBoundingClientRect()
  probe.remove()
  return width / 10
}

export const pageAddress = () => location.hash

/** The settings that the server has written into the page. */
export function readSettings(): Record<string, unknown> {
  const text = document.getElementById('settings')?.textContent
  return text ? JSON.parse(text) : {}
}

/** The page itself tells the user, and tries again: of the app nothing may be there. */
export const tellStartFailed = () => dispatchEvent(new Event('startfailed'))
