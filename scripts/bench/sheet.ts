/**
 * A spreadsheet of 2,000 goods on a phone that is four times slower than this machine: how evenly its rows scroll by
 * while they load, how soon a typed letter is seen, and how long saving takes. On the built app.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { readSettings } from '#cloud/settings.ts'
import { prepare } from '#cloud/start/index.ts'
import { openDatabase, sql } from '#cloud/store/index.ts'
import { front, launch, phone } from '../../tests/browser.ts'
import { dataFolder, signIn, startServer } from '../../tests/server.ts'

const ROWS = 2000
const SLOWER = 4
/** How fast a thumb makes the rows run, in pixels a second. */
const SPEED = 3000
/** A frame that takes longer is seen as a jerk. */
const JERK = 50
const TYPED = 'abcdefghijklmnopqrstuvwxyz'

const { administrator, demoGroupId: gid } = readSettings()
const ms = (time: number) => `${time.toFixed(0)} ms`

spawnSync(process.execPath, ['scripts/prepare.js', 'build'], { stdio: 'inherit' })
const data = dataFolder()
await fill(join(data.folder, 'database'))
const [server, browser] = await Promise.all([startServer(data.folder), launch()])
try {
  const { page } = await phone(server.address, browser.endpoint)
  const token = await signIn(server.address, administrator)
  await page.addInitScript((stored) => localStorage.setItem('app:uni_id_token', stored), JSON.stringify(token))
  const glass = await page.context().newCDPSession(page)
  await glass.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
  await page.goto(`/#/pages/tabbar/tabbar-5/group/production/takeStock/Table?id=${gid}&back=1`)
  await cell(page, 1).waitFor()
  await scroll(page)
  await type(page)
  await save(page)
} finally {
  await browser.close()
  await server.stop()
  data.remove()
}

async function fill(dataDir: string) {
  const db = await openDatabase({ dataDir })
  await prepare(db, readSettings({}))
  await db.query(sql`
    insert into "T_Product" (doc)
    select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'gid', ${gid}::text, 'name', '纸盒 ' || n, 'brand', '磁吸翻盖',
      'size', n || '*220*50', 'height', '1200', 'color', '彩', 'existCount', n % 90, 'unit', '个', 'isStatistics', '1',
      'buyPrice', 6.8, 'unitPrice', 10.2, 'images', '', 'register_date', 1700000000000 - n)
    from generate_series(1, ${ROWS}::int) as n`)
  await db.close()
}

function cell(page: Page, row: number) {
  return front(page).locator(`.tabulator-row:nth-child(${row}) [tabulator-field="1"]`)
}

async function scroll(page: Page) {
  const glass = await page.context().newCDPSession(page)
  await page.evaluate(() => {
    const seen = { frames: [] as number[], waited: 0 }
    Object.assign(globalThis, { seen })
    const rows = document.querySelector('.tabulator-tableholder')!
    let before = performance.now()
    const frame = (now: number) => {
      seen.frames.push(now - before)
      if (rows.scrollTop + rows.clientHeight >= rows.scrollHeight - 1) seen.waited += now - before
      before = now
      requestAnimationFrame(frame)
    }
    requestAnimationFrame(frame)
  })
  const last = front(page).locator('.tabulator-row .tabulator-frozen', { hasText: String(ROWS) })
  while (!(await last.count())) {
    await glass.send('Input.synthesizeScrollGesture', { x: 200, y: 600, yDistance: -SPEED, speed: SPEED })
  }
  const { frames, waited } = await page.evaluate(() => (globalThis as any).seen as { frames: number[]; waited: number })
  const jerks = frames.filter((time) => time > JERK).length
  const all = frames.reduce((sum, time) => sum + time, 0)
  console.log(
    `${ROWS} rows scrolled by in ${ms(all)}: a frame takes ${ms(median(frames))}, at most ${ms(Math.max(...frames))}, ` +
      `${jerks} of ${frames.length} over ${JERK} ms; waited ${ms(waited)} for more rows`,
  )
}

function median(times: number[]) {
  return [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)]!
}

/** From the key to the next picture on the screen. */
async function type(page: Page) {
  await cell(page, 3).tap()
  await cell(page, 3).tap()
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
  const keys = [...Array(TYPED.length - slow.length).fill(16), ...slow]
  console.log(`a typed letter is seen after ${ms(median(keys))}, at the latest after ${ms(Math.max(...keys))}`)
}

/** One row of all has changed. */
async function save(page: Page) {
  await front(page).getByRole('button', { name: '操作', exact: true }).click()
  const start = performance.now()
  await page.getByText('保存', { exact: true }).click()
  await page.getByText('操作已完成！').waitFor()
  console.log(`saved in ${ms(performance.now() - start)}`)
}
