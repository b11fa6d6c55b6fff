/** A sheet of 2,000 goods on a slow phone: how evenly it scrolls, how soon a typed letter shows, how fast it saves. */
import type { Phone } from '../../tests/browser.ts'
import { goods, onSlowPhone, scroll } from '../bench-shared/slow-phone.ts'
import { median, ms, timeOf } from '../bench-shared/times.ts'

const ROWS = 2000
const TYPED = 'abcdefghijklmnopqrstuvwxyz'

await onSlowPhone(goods(ROWS), async (phone, gid) => {
  await phone.open(`/pages/tabbar/tabbar-5/group/production/takeStock/Table?id=${gid}&back=1`)
  await cell(phone, 1).waitFor()
  const last = phone.shown().locator(`[data-y="${ROWS - 1}"]`)
  await scroll(phone.page, `${ROWS} rows`, '.sheet-holder', async () => (await last.count()) > 0)
  await type(phone)
  await save(phone)
})

function cell({ shown }: Phone, row: number) {
  return shown().locator(`[data-y="${row}"] [data-x="1"]`)
}

async function type(phone: Phone) {
  const { page } = phone
  // the first tap selects the cell, the second opens it
  await cell(phone, ROWS - 3).tap()
  await cell(phone, ROWS - 3).tap()
  await page.evaluate(() => {
    const keys: number[] = []
    Object.assign(globalThis, { keys })
    const watch = new PerformanceObserver((list) => {
      for (const { name, duration } of list.getEntries()) if (name === 'keydown') keys.push(duration)
    })
    watch.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit)
  })
  for (const letter of TYPED) await page.keyboard.press(letter)
  await page.waitForTimeout(500)
  const slow = await page.evaluate(() => (globalThis as any).keys as number[])
  // the browser reports no letter that took less than 16 ms
  const keys = [...Array(TYPED.length - slow.length).fill(16), ...slow]
  console.log(`a typed letter is seen after ${ms(median(keys))}, at the latest after ${ms(Math.max(...keys))}`)
}

async function save({ page, tap }: Phone) {
  const time = await timeOf(async () => {
    await tap('保存')
    await page.getByText('操作已完成！').waitFor()
  })
  console.log(`saved in ${ms(time)}`)
}
