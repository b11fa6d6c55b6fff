import { reactive } from 'vue'

/** The layout's unit is `rpx`: 750 are as wide as the screen, or as a usual phone if the screen is wider than this. */
const WIDEST = 960
const USUAL_WIDTH = 375

const layout = reactive({ unit: 0.5 })

export function fitScreenWidth() {
  const measure = () => {
    layout.unit = (innerWidth > WIDEST ? USUAL_WIDTH : innerWidth) / 750
    document.documentElement.style.setProperty('--rpx', `${layout.unit}px`)
  }
  measure()
  addEventListener('resize', measure)
}

/** A length in `rpx`, for computed styles. Style sheets write `30rpx`. */
export const rpx = (length: number) => `calc(${length} * var(--rpx))`

/** A length in `rpx` as pixels, for drawings. It changes when the user turns the phone. */
export const pixels = (length: number) => Math.round(length * layout.unit)

/** How wide a Chinese letter is in this element: wider if the user has set larger type, and 0 if it is hidden. */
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

/** The app could not start. `index.html` tells the user and tries again, since no part of the app may have come. */
export const tellStartFailed = () => dispatchEvent(new Event('startfailed'))
