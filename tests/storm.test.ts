/*
 * Lets two phones send each other 80 numbered messages at once, while requests fail at random, the
 * app is reloaded and the server is killed twice. The chances come from generators with different
 * seeds, all derived from one number that `STORM` can set. After the sending, the requests are
 * left in peace, and each phone is read until both sides of the talk are complete and in order.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Route } from 'playwright-core'
import type { Phone } from './browser.ts'
import { chat, follow, others, own, said, say } from './chats.ts'
import { useOffice } from './office.ts'

/** From each of the two. */
const MESSAGES = 80

const office = useOffice({ signedIn: false })
let phones: [Phone, Phone]

beforeAll(async () => {
  const { boss, clerk } = office
  const chats = [await follow(boss, clerk), await follow(clerk, boss)]
  phones = [await boss.phone(), await clerk.phone()]
  await Promise.all(phones.map((phone, at) => phone.open(chat(chats[at]!))))
  return () => Promise.all(phones.map((phone) => phone.close()))
})

/** The same numbers between 0 and 1 for the same seed. */
function chance(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** What a weak line does to single requests: lost on the way, or their answers, or a server in trouble. */
function disturb(next: () => number) {
  return async (route: Route) => {
    const luck = next()
    if (luck < 0.12) return route.abort()
    if (luck < 0.17) return route.fulfill({ status: 500, json: { code: 500, msg: '服务器出错，请稍后再试' } })
    if (luck > 0.24) return route.continue()
    // Between 0.17 and 0.24, say at 0.2, the server gets the request and only its answer is lost,
    // so a message may be stored although the app hears of a failure. The `catch` covers a server
    // that is down at that moment.
    await route.fetch().catch(() => {})
    return route.abort()
  }
}

/** Closes the app, and opens it until it is there: without a server there is none. */
async function openAgain({ page, shown }: Phone) {
  const isThere = () => shown().locator('.chat-input').waitFor({ timeout: 8000 })
  while (
    !(await page
      .reload()
      .then(isThere)
      .then(
        () => true,
        () => false,
      ))
  )
    await page.waitForTimeout(300)
}

/** All that was said, read from its beginning. */
async function whole(phone: Phone): Promise<string[]> {
  const scroller = phone.shown().locator('.page-scroll')
  // The −1 equals no count, so even an empty chat is read twice; a round that adds no line ends
  // the loop.
  for (let before = -1, lines = await said(phone); ; before = lines.length, lines = await said(phone)) {
    if (lines.length === before) return lines
    // Switching between 0 and 1 moves the page each time, so that a scroll event comes even at the
    // top.
    await scroller.evaluate((page) => page.scrollTo(0, page.scrollTop ? 0 : 1))
    await phone.page.waitForTimeout(400)
  }
}

test('whatever a weak line, closed apps and a killed server do to a talk, each word arrives once and in its order', async () => {
  const seed = Number(process.env.STORM) || Math.floor(Math.random() * 1e6)
  console.log(`To have this storm again: STORM=${seed}`)
  const texts = (name: string) => Array.from({ length: MESSAGES }, (_, n) => `${name}${n + 1}`)
  const names = ['老板', '店员']
  const talk = async (phone: Phone, at: number) => {
    // Pace and disturbance draw from separate generators, so the number of requests does not shift
    // the pauses and reloads.
    const next = chance(seed + at)
    await phone.page.route(/\/fn\//, disturb(chance(seed + 10 + at)))
    for (const text of texts(names[at]!)) {
      await say(phone, text)
      if (next() < 0.07) await openAgain(phone)
      await phone.page.waitForTimeout(next() * 150)
    }
    await phone.page.unrouteAll({ behavior: 'ignoreErrors' })
  }
  const kill = async () => {
    const next = chance(seed + 20)
    for (let times = 0; times < 2; times++) {
      await phones[0].page.waitForTimeout(2000 + next() * 6000)
      await office.server.restart('SIGKILL')
    }
  }
  await Promise.all([...phones.map(talk), kill()])
  for (const [at, phone] of phones.entries()) {
    const mine = texts(names[at]!).map((text) => `> ${text}`)
    // Equal lists rule out lost, doubled and swapped messages alike.
    await expect.poll(async () => own(await whole(phone)), { timeout: 60_000 }).toEqual(mine)
    await expect.poll(async () => others(await whole(phone)), { timeout: 60_000 }).toEqual(texts(names[1 - at]!))
  }
}, 240_000)
