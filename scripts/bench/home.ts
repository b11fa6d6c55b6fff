/** How much a slow phone loads to show the home tab for the first time, and how long the page freezes at most. */
import { now, DAY } from '#model/clock.ts'
import { sql, type Database } from '#cloud/store/index.ts'
import { name } from '#cloud/store/sql.ts'
import { gid, loadsOf, onSlowPhone } from '../bench-shared/slow-phone.ts'
import { ms } from '../bench-shared/times.ts'

const SLOWER = 6
const AT_MOST = { size: 300, pause: 200 } // KB and milliseconds

/** Two years of one delivery and one receipt a day. */
const books = async (db: Database) => {
  for (const table of ['T_outProduct', 'T_inMoney'])
    await db.query(sql`
      insert into ${name(table)} (doc)
      select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'gid', ${gid}::text, 'supplier', '客户' || n % 12,
        'supplier_fid', 'c' || n % 12, 'amount', n % 900, 'dueAmount', n % 900, 'register_date', ${now()}::bigint - n * ${DAY}::bigint)
      from generate_series(1, 700) as n`)
}

await onSlowPhone(books, async ({ page, open, shown }) => {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
  const loaded = await loadsOf(devtools)
  await page.addInitScript(() => {
    const freezes: [number, number][] = ((globalThis as any).freezes = [])
    new PerformanceObserver((list) => {
      for (const { startTime, duration } of list.getEntries()) freezes.push([startTime, duration])
    }).observe({ type: 'longtask', buffered: true })
  })
  await open('/pages/tabbar/tabbar-1/tabbar-1')
  await shown().locator('.home-to-do button').first().waitFor()
  const drawnAt = await page.evaluate(() => performance.now())
  await shown().locator('.home-chart').first().waitFor()
  await page.waitForTimeout(5000)
  const size = loaded.reduce((sum, one) => sum + one.size, 0)
  console.log(`first start to the home tab: ${size.toFixed(0)} KB; at most ${AT_MOST.size} KB`)
  const longest = async (from: number) =>
    Math.max(
      0,
      ...(await page.evaluate(() => (globalThis as any).freezes as [number, number][]))
        .filter(([at]) => at > from)
        .map(([, time]) => time),
    )
  console.log(`longest pause once the tab is drawn: ${ms(await longest(drawnAt))}; at most ${ms(AT_MOST.pause)}`)
  const scrollStart = await page.evaluate(() => performance.now())
  for (let at = 0; at < 12; at++) {
    await devtools.send('Input.synthesizeScrollGesture', { x: 200, y: 600, yDistance: -400, speed: 800 })
    await page.waitForTimeout(300)
  }
  console.log(
    `longest pause while its charts scroll in: ${ms(await longest(scrollStart))}; at most ${ms(AT_MOST.pause)}`,
  )
  if (!process.env.ALL) return
  for (const one of loaded) console.log(one.size.toFixed(1).padStart(7), one.name)
  console.log(await page.evaluate(() => (globalThis as any).freezes), await page.locator('canvas').count())
})
