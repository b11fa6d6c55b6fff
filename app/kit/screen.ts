import { reactive } from 'vue'

/** The unit of the app's layout: 750 of them are the width of the screen, as on the phone it was drawn for. */
const WIDEST = 960
const ORDINARY = 375

const layout = reactive({ unit: 0.5 })

export function followScreenWidth() {
  const measure = () => {
    layout.unit = (innerWidth > WIDEST ? ORDINARY : innerWidth) / 750
    document.documentElement.style.setProperty('--rpx', `${layout.unit}px`)
  }
  measure()
  addEventListener('resize', measure)
}

/** A length in that unit, for styles that are computed; style sheets write `30rpx`. */
export const rpx = (length: number) => `calc(${length} * var(--rpx))`

/** The same in pixels, for what is drawn; follows the screen. */
export const pixels = (length: number) => Math.round(length * layout.unit)

/** The address by which the app was opened, after the "#". */
export const pageAddress = () => location.hash

/** What the server wrote into the page for the app to know from its first moment. */
export function readSettings(): Record<string, unknown> {
  const text = document.getElementById('settings')?.textContent
  return text ? JSON.parse(text) : {}
}
