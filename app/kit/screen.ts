import { reactive } from 'vue'

/** Lengths in styles are in `rpx`: 750 fill the width of a phone. A wide screen has them as long as a usual phone. */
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

/** For styles in code. Style sheets write `30rpx`. */
export const rpx = (length: number) => `calc(${length} * var(--rpx))`

/** For drawings. The result changes when the user turns the phone. */
export const pixels = (length: number) => Math.round(length * layout.unit)

/** In pixels, for a Chinese letter: more if the user has set larger type, and 0 if the element is hidden. */
export function letterWidthIn(host: HTMLElement) {
  host.insertAdjacentHTML('beforeend', `<span>${'国'.repeat(10)}</span>`)
  const probe = host.lastElementChild!
  const { width } = probe.getBoundingClientRect()
  probe.remove()
  return width / 10
}

export const pageAddress = () => location.hash

export function settingsInPage(): Record<string, unknown> {
  const text = document.getElementById('settings')?.textContent
  return text ? JSON.parse(text) : {}
}

/** `index.html` tells the user that the app could not start, and tries again: perhaps no part of the app has come. */
export const tellStartFailed = () => dispatchEvent(new Event('startfailed'))
