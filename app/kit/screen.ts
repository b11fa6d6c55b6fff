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

/** How wide a Chinese letter is drawn there: more for eyes that want large type. 0 where nothing is laid out. */
export function letterIn(host: HTMLElement) {
  host.insertAdjacentHTML('beforeend', `<span>${'国'.repeat(10)}</span>`)
  const probe = host.lastElementChild!
  const { width } = probe.getBoundingClientRect()
  probe.remove()
  return width / 10
}

/** The address by which the app was opened, after the "#". */
export const pageAddress = () => location.hash

/** What the server wrote into the page for the app to know from its first moment. */
export function readSettings(): Record<string, unknown> {
  const text = document.getElementById('settings')?.textContent
  return text ? JSON.parse(text) : {}
}

/** The page itself then says so, and tries again: of the app nothing may be there. */
export const tellStartFailed = () => dispatchEvent(new Event('startfailed'))
