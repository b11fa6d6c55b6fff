import { reactive } from 'vue'

/** Lengths in styles are in `rpx`: 750 fill the width of a phone. On wide screens they are as long as on a phone. */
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

/** A length for styles in code: `rpx(30)` is what style sheets write as `30rpx`. */
export const rpx = (length: number) => `calc(${length} * var(--rpx))`

/** A length in pixels, for drawings. It changes when the user turns the phone. */
export const pixels = (length: number) => Math.round(length * layout.unit)

/** The width of a Chinese letter in pixels: more if the user has set larger type, and 0 if the element is hidden. */
export function letterWidthIn(host: HTMLElement) {
  host.insertAdjacentHTML('beforeend', `<span>${'国'.repeat(10)}</span>`)
  const probe = host.lastElementChild!
  const { width } = probe.getBoundingClientRect()
  probe.remove()
  return width / 10
}

export const pageAddress = () => location.hash

export function settingsFromServer(): Record<string, unknown> {
  const text = document.getElementById('settings')?.textContent
  return text ? JSON.parse(text) : {}
}

/** If the app cannot start, `index.html` tells the user and loads it again: the app may have no page to show. */
export const tellStartFailed = () => dispatchEvent(new Event('startfailed'))
