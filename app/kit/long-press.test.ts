/*
 * Drives the hooks of `longPress` by hand, with plain event targets as elements and fake timers as
 * the clock. The results show in how often the handler ran and in which clicks were cancelled.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { longPress } from './long-press.ts'

afterEach(() => void (vi.useRealTimers(), vi.unstubAllGlobals()))

/** Browsers of 2020 do not know the `signal` of a listener. */
function openPageOf2020() {
  const page = new EventTarget()
  // Drops `signal` and passes on the rest, such as `capture` and `once`. A listener that counted
  // on `signal` for its removal would stay, and swallow the second tap below.
  vi.stubGlobal('addEventListener', (type: string, listener: any, { signal: _, ...known }: AddEventListenerOptions) =>
    page.addEventListener(type, listener, known),
  )
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page))
  return page
}

test.each([
  ['a long press on a row opens its menu, the lifted finger taps nothing, and the next tap counts', () => {}, 1],
  [
    'a row that disappears during a long press opens no menu, and the next tap counts',
    (hooks: any, row: any) => hooks.unmounted(row),
    0,
  ],
])('%s', (_, meanwhile, times) => {
  vi.useFakeTimers()
  const page = openPageOf2020()
  const [row, opened] = [new EventTarget(), vi.fn()]
  const hooks = longPress as any
  hooks.mounted(row, { value: opened, modifiers: {} })
  row.dispatchEvent(Object.assign(new Event('pointerdown'), { button: 0, clientX: 0, clientY: 0 }))
  meanwhile(hooks, row)
  vi.advanceTimersByTime(600)
  // `dispatchEvent` returns false if a listener cancelled the event. After a long press the taps
  // give false, then true; without a menu both give true.
  const taps = [1, 2].map(() => page.dispatchEvent(new Event('click', { cancelable: true })))
  expect([opened.mock.calls.length, ...taps]).toEqual([times, times === 0, true])
})

test.each([
  ['mouse', 0],
  ['touch', 1],
])('in a sheet, where the mouse selects cells, a long press by %s opens the menu %i times', (pointerType, times) => {
  vi.useFakeTimers()
  // The touch press reaches `ignoreRelease`, which adds global listeners; this test needs none of
  // them.
  vi.stubGlobal('addEventListener', () => {})
  const [sheet, opened] = [new EventTarget(), vi.fn()]
  ;(longPress as any).mounted(sheet, { value: opened, modifiers: { touch: true } })
  sheet.dispatchEvent(Object.assign(new Event('pointerdown'), { button: 0, pointerType }))
  vi.advanceTimersByTime(600)
  expect(opened).toHaveBeenCalledTimes(times)
})
