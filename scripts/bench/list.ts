/** A list of 5,000 goods on a slow phone: how soon it shows cards, how evenly it scrolls, how fast it reloads. */
import type { Phone } from '../../tests/browser.ts'
import { drag } from '../../tests/hands.ts'
import { goods, onSlowPhone, scroll } from '../bench-shared/slow-phone.ts'
import { median, ms } from '../bench-shared/times.ts'

const RECORDS = 5000
const SHOWN = 500
const TIMES = 9

await onSlowPhone(goods(RECORDS), async (phone, gid) => {
  const { page } = phone
  const cards = phone.card('')
  await page.addInitScript(watchFirstCards)
  const times: number[] = []
  while (times.length < TIMES) {
    await page.goto('about:blank')
    await phone.open(`/pages/tabbar/tabbar-5/group/production/product/List?id=${gid}&back=1`)
    await page.waitForFunction(() => (globalThis as any).first.drawn)
    times.push(await page.evaluate(() => (globalThis as any).first.drawn - (globalThis as any).first.reply))
  }
  console.log(`first cards: ${ms(median(times))} after the reply`)
  await scroll(page, `${SHOWN} cards`, '.page-scroll', async () => (await cards.count()) >= SHOWN)
  await pullDown(phone)
})

/** Runs in the page as it starts: notes when the first records arrived, and when their cards were drawn. */
function watchFirstCards() {
  const first = { reply: 0, drawn: 0 }
  Object.assign(globalThis, { first })
  const send = globalThis.fetch
  globalThis.fetch = async (...request) => {
    const reply = await send(...request)
    if (/"ChaXun".*"T_Product"/.test(String(request[1]?.body))) {
      const whole = reply.clone().text()
      void whole.then(() => (first.reply ||= performance.now()))
    }
    return reply
  }
  const frame = () => {
    // cards that exist when a frame begins are on the screen when it ends
    if (document.querySelector('.record-card')) setTimeout(() => (first.drawn = performance.now()))
    else requestAnimationFrame(frame)
  }
  requestAnimationFrame(frame)
}

async function pullDown({ page, shown, card }: Phone) {
  const cards = card('')
  const before = await cards.count()
  await shown()
    .locator('.page-scroll')
    .evaluate((list) => list.scrollTo(0, 0))
  const start = performance.now()
  const answer = page.waitForResponse((reply) => reply.url().endsWith('/fn/ZSGC'))
  await Promise.all([answer, drag(page, [200, 200], [200, 500])])
  await page.waitForFunction(() => !document.querySelector('.page-pull'))
  const took = performance.now() - start
  const after = await cards.count()
  await shown().locator('.more-button').scrollIntoViewIfNeeded()
  const next = await cards.nth(after).locator('h2').textContent()
  console.log(`pulled down: ${after} of ${before} cards anew in ${ms(took)}, the next one is ${next}`)
}
