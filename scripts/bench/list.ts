/**
 * A list of 5,000 goods on a phone that is four times slower than this machine: how long after the reply the first
 * cards stand, how evenly 500 of them scroll by, and whether pulling down keeps the place. On the built app.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { readSettings } from '#cloud/settings.ts'
import { prepare } from '#cloud/start/index.ts'
import { openDatabase, sql } from '#cloud/store/index.ts'
import { drag, front, launch, phone } from '../../tests/browser.ts'
import { dataFolder, signIn, startServer } from '../../tests/server.ts'

const RECORDS = 5000
const SHOWN = 500
const TIMES = 9
const SLOWER = 4
/** How fast a thumb makes a list run, in pixels a second. */
const SPEED = 3000
/** A frame that takes longer is seen as a jerk. */
const JERK = 50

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
  await page.addInitScript(watch)
  const glass = await page.context().newCDPSession(page)
  await glass.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
  console.log(`first cards: ${ms(await firstCards(page))} after the reply`)
  await scroll(page)
  await pull(page)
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
    select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'gid', ${gid}::text, 'name', '纸盒 ' || n, 'type', '成品',
      'brand', '磁吸翻盖', 'size', n || '*220*50', 'height', '1200', 'color', '彩', 'existCount', n % 90, 'unit', '个',
      'isStatistics', '1', 'buyPrice', 6.8, 'unitPrice', 10.2, 'images', '', 'register_date', 1700000000000 - n)
    from generate_series(1, ${RECORDS}::int) as n`)
  await db.close()
}

interface Watched {
  /** When the first rows had come, and when their cards were drawn. */
  reply: number
  drawn: number
  frames: number[]
  /** How long the list stood at its end, waiting for more. */
  waited: number
}

/** Runs in the page, from its beginning. */
function watch() {
  const seen: Watched = { reply: 0, drawn: 0, frames: [], waited: 0 }
  Object.assign(globalThis, { seen })
  const send = globalThis.fetch
  globalThis.fetch = async (...request) => {
    const reply = await send(...request)
    if (/"ChaXun".*"T_Product"/.test(String(request[1]?.body))) {
      const whole = reply.clone().text()
      void whole.then(() => (seen.reply ||= performance.now()))
    }
    return reply
  }
  let before = 0
  const frame = (now: number) => {
    seen.frames.push(now - before)
    const list = document.querySelector('.page-scroll')
    if (list && list.scrollTop + list.clientHeight >= list.scrollHeight - 1) seen.waited += now - before
    before = now
    // what is there when a frame begins is on the screen when it has ended
    if (!seen.drawn && document.querySelector('.record-card')) setTimeout(() => (seen.drawn = performance.now()))
    requestAnimationFrame(frame)
  }
  requestAnimationFrame(frame)
}

function seenIn(page: Page): Promise<Watched> {
  return page.evaluate(() => (globalThis as any).seen)
}

async function firstCards(page: Page): Promise<number> {
  const times: number[] = []
  while (times.length < TIMES) {
    await page.goto('about:blank')
    await page.goto(`/#/pages/tabbar/tabbar-5/group/production/product/List?id=${gid}&back=1`)
    await page.waitForFunction(() => (globalThis as any).seen.drawn)
    const { reply, drawn } = await seenIn(page)
    times.push(drawn - reply)
  }
  return median(times)
}

function median(times: number[]) {
  return [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)]!
}

function cards(page: Page) {
  return front(page).locator('.record-card')
}

async function scroll(page: Page) {
  const glass = await page.context().newCDPSession(page)
  await page.evaluate(() => Object.assign((globalThis as any).seen, { frames: [], waited: 0 }))
  while ((await cards(page).count()) < SHOWN) {
    await glass.send('Input.synthesizeScrollGesture', { x: 200, y: 600, yDistance: -SPEED, speed: SPEED })
  }
  const { frames, waited } = await seenIn(page)
  const jerks = frames.filter((time) => time > JERK).length
  const all = frames.reduce((sum, time) => sum + time, 0)
  console.log(
    `${SHOWN} cards scrolled by in ${ms(all)}: a frame takes ${ms(median(frames))}, at most ${ms(Math.max(...frames))}, ` +
      `${jerks} of ${frames.length} over ${JERK} ms; waited ${ms(waited)} for more rows`,
  )
}

/** What was shown is shown anew, and the list goes on behind it. */
async function pull(page: Page) {
  const before = await cards(page).count()
  await front(page)
    .locator('.page-scroll')
    .evaluate((list) => list.scrollTo(0, 0))
  const start = performance.now()
  await Promise.all([
    page.waitForResponse((reply) => reply.url().endsWith('/fn/ZSGC')),
    drag(page, [200, 200], [200, 500]),
  ])
  await page.waitForFunction(() => !document.querySelector('.page-pull'))
  const took = performance.now() - start
  const after = await cards(page).count()
  await front(page).locator('.record-more').scrollIntoViewIfNeeded()
  await cards(page).nth(after).waitFor()
  const next = await cards(page).nth(after).locator('h2').textContent()
  console.log(`pulled down: ${after} of ${before} cards anew in ${ms(took)}, then comes ${next}`)
}
