/** Runs the built app on a phone four times slower than this machine. */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import type { CDPSession, Page } from 'playwright-core'
import { readSettings } from '#cloud/settings.ts'
import { prepare } from '#cloud/start/index.ts'
import { openDatabase, sql, type Database } from '#cloud/store/index.ts'
import { launch, phone } from '../../tests/browser.ts'
import type { Phone } from '../../tests/browser.ts'
import { openServer } from '../../tests/server.ts'
import { signIn } from '../demo/session.ts'
import { median, ms } from './times.ts'

const SLOWER = 4
const PIXELS_A_SECOND = 3000
/**
 * A frame longer than this counts as a jerk; at 60 frames a second that is about three frames in
 * the time of one.
 */
const JERK_MS = 50

export const { administrator, demoGroupId: gid } = readSettings({})

type Fill = (db: Database) => Promise<unknown>

/** `fill` stores records; then the founder of the trial company signs in on a slow phone, and `measure` runs. */
export async function onSlowPhone(fill: Fill, measure: (phone: Phone, gid: string) => Promise<void>) {
  // Blocks until the build has ended, so the server and the browser start only afterwards.
  spawnSync(process.execPath, ['scripts/prepare.js', 'build'], { stdio: 'inherit' })
  // The server and the browser start side by side; `fillBooks` gets the server's folder and puts
  // the database into a subfolder of it.
  const [server, browser] = await Promise.all([
    openServer((folder) => fillBooks(join(folder, 'database'), fill)),
    launch(),
  ])
  try {
    const { token } = await signIn(server.address, administrator.username, administrator.password)
    const slow = await phone(server.address, token, browser.endpoint)
    const devtools = await slow.page.context().newCDPSession(slow.page)
    // The throttle belongs to this page's devtools session and is set before `measure` gets the
    // phone, so whatever `measure` opens there runs slowly from the start.
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
    await measure(slow, gid)
  } finally {
    // Runs even if signing in or `measure` fails, so that neither a browser nor a server outlives
    // the benchmark.
    await browser.close()
    await server.close()
  }
}

/**
 * `fill` comes after `prepare`, so it works on a database that is already set up. The database is
 * closed before the promise resolves.
 */
async function fillBooks(dataDir: string, fill: Fill) {
  const db = await openDatabase({ dataDir })
  await prepare(db, readSettings({}))
  await fill(db)
  await db.close()
}

/**
 * Returns a `Fill` that adds `count` articles with a single statement. Article 1 gets an `_id` of
 * 23 zeros and a 1, the size 1*220*50 and a stock of 1; a higher number means an earlier
 * `register_date`. With a count of 0 the series is empty and nothing is stored.
 */
export const goods = (count: number) => (db: Database) =>
  db.query(sql`
    insert into "T_Product" (doc)
    select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'gid', ${gid}::text, 'name', '纸盒 ' || n, 'type', '成品',
      'brand', '磁吸翻盖', 'size', n || '*220*50', 'height', '1200', 'color', '彩', 'existCount', n % 90, 'unit', '个',
      'isStatistics', '1', 'buyPrice', 6.8, 'unitPrice', 10.2, 'images', '', 'register_date', 1700000000000 - n)
    from generate_series(1, ${count}::int) as n`)

/** Scrolls an element until `isDone`, and prints how evenly that went. */
export async function scroll(page: Page, name: string, element: string, isDone: () => Promise<boolean>) {
  // This function runs inside the page, so it can use only its argument and the page's globals. It
  // leaves `measured` on `globalThis`, where the second `evaluate` picks it up after scrolling.
  // The frame loop requests itself again and again and is not stopped here.
  await page.evaluate((selector) => {
    const measured = { frames: [] as number[], waited: 0 }
    Object.assign(globalThis, { measured })
    const rows = document.querySelector(selector)!
    let before = performance.now()
    const frame = (now: number) => {
      measured.frames.push(now - before)
      // A frame that finds the element at its lower end counts as waiting for more rows. The one
      // pixel of tolerance is needed because `scrollTop` can be fractional while the two heights
      // are rounded.
      if (rows.scrollTop + rows.clientHeight >= rows.scrollHeight - 1) measured.waited += now - before
      before = now
      requestAnimationFrame(frame)
    }
    requestAnimationFrame(frame)
  }, element)
  const devtools = await page.context().newCDPSession(page)
  const work = await workOf(devtools)
  while (!(await isDone())) {
    // A negative distance scrolls down. One gesture covers 3000 pixels at 3000 pixels a second, so
    // `isDone` is asked about once a second, and the scrolling may go on a little after the end is
    // reached.
    await devtools.send('Input.synthesizeScrollGesture', {
      x: 200,
      y: 600,
      yDistance: -PIXELS_A_SECOND,
      speed: PIXELS_A_SECOND,
    })
  }
  const { frames, waited } = await page.evaluate(
    () => (globalThis as any).measured as { frames: number[]; waited: number },
  )
  // Total working time spread over the frames: 1200 ms of work in 300 frames makes 4 ms a frame.
  const worked = (await work()) / frames.length
  const jerks = frames.filter((time) => time > JERK_MS).length
  const all = frames.reduce((sum, time) => sum + time, 0)
  console.log(
    `${name} scrolled to the end in ${ms(all)}: a frame takes ${ms(median(frames))}, at most ${ms(Math.max(...frames))}, ` +
      `${jerks} of ${frames.length} over ${JERK_MS} ms; waited ${ms(waited)} for more; ` +
      `${ms(worked)} of work a frame, however busy this machine is`,
  )
}

/** Lists the files that a page loads from now on, with their KB on the network; files from the cache are left out. */
export async function loadsOf(devtools: CDPSession) {
  await devtools.send('Network.enable')
  const names = new Map<string, string>()
  const cached = new Set<string>()
  const loaded: { name: string; size: number }[] = []
  // The address is known only when a request starts and the size only when it ends, so `requestId`
  // joins the two events. The returned array goes on growing as files arrive; read it after the
  // page has settled.
  devtools.on('Network.requestWillBeSent', ({ requestId, request }) => names.set(requestId, request.url))
  devtools.on('Network.requestServedFromCache', ({ requestId }) => cached.add(requestId))
  devtools.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    const name = names.get(requestId) ?? ''
    // Addresses such as `data:` or `blob:` do not begin with http and are left out, as they cost
    // no network traffic.
    if (/^http/.test(name) && !cached.has(requestId)) loaded.push({ name, size: encodedDataLength / 1024 })
  })
  return loaded
}

/** Returns a function that says how long the page has worked since this call. Other programs do not count. */
async function workOf(devtools: CDPSession) {
  // Thread ticks count the processor time of the page's thread instead of the time on the clock.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const totalWork = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    // The metric is in seconds, and the callers reckon in milliseconds.
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const before = await totalWork()
  return async () => (await totalWork()) - before
}
