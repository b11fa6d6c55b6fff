/*
 * Calls the letter page's methods on a plain object under a fake clock, so no component is
 * mounted.
 */
import { expect, test, vi } from 'vitest'
import data from '#app/pages/tabbar/tabbar-5/feedBack/data.ts'
import { Life } from '#app/kit/life.ts'

const toast = vi.hoisted(() => vi.fn())
vi.mock('#app/kit/dialogs.ts', async (original) => ({ ...(await original<object>()), toast }))
const { letterPage } = await import('./letterPage.ts')

// The tap is at 0, so the wait is 1000 - 300 = 700 ms in the first case; in the second, 1000 -
// 5000 is raised to 0.
test.each([
  [300, 1000],
  [5000, 5000],
])('if storing a letter takes %i ms, the user reads the thanks %i ms after his tap', (storedAfter, thankedAfter) => {
  vi.useFakeTimers({ now: 0 })
  const { methods } = letterPage(data, { requiredFields: {}, thanks: '谢谢' }) as any
  const editor = { myCol: {}, valueCheck: vi.fn(), UpdateAll: vi.fn() }
  const page = { ...methods, master: () => editor, $life: new Life(), closeSaved: vi.fn() }
  page.submit()
  vi.advanceTimersByTime(storedAfter)
  page.editEvent([-1, 'listEvent', {}, ''])
  // Only the timer of the thanks runs here, not the one that closes the page 2000 ms later.
  vi.advanceTimersToNextTimer()
  expect([toast.mock.lastCall, Date.now()]).toEqual([['谢谢'], thankedAfter])
  vi.useRealTimers()
})
