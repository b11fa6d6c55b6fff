import { reactive } from 'vue'

/**
 * Styles give lengths in `rpx`: 750 rpx are as wide as the screen.
 * On a screen wider than `WIDE_SCREEN` pixels, 750 rpx are only `PHONE_WIDTH` pixels wide.
 */
const WIDE_SCREEN = 960
const PHONE_WIDTH = 375

const layout = reactive({ unit: 0.5 })

export function fitScreenWidth() {
  const measure = () => {
    layout.unit = (innerWidth > WIDE_SCREEN ? PHONE_WIDTH : innerWidth) / 750
    document.documentElement.style.setProperty('--rpx', `${layout.unit}px`)
  }
  measure()
  addEventListener('resize', measure)
}

/** A length for styles in code: `rpx(30)` is what `scripts/rpx.ts` makes of `30rpx` in style sheets. */
export const rpx = (length: number) => `calc(${length} * var(--rpx))`

/** A length in pixels, for charts and finger movements. It changes when the user turns the phone. */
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

/** On this event the script in `index.html` tells the user that loading has failed, and reloads the page. */
export const tellStartFailed = () => dispatchEvent(new Event('startfailed'))
