/*
 * Lets two friends write 80 messages each at the same time while requests fail at random, the apps
 * reload and the server is killed twice. All random choices come from generators seeded with one
 * number, so a run can be repeated with the same choices, although the timing of requests may
 * differ. When both have finished, the disturbance ends and each phone must show both lists
 * complete, without doubles and in order.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Route } from 'playwright-core'
import type { Phone } from './browser.ts'
import { addressOfChat, befriend, othersMessages, ownMessages, messagesOn, sendText } from './chats.ts'
import { useOffice } from './office.ts'
import { PATIENCE } from './patience.ts'

const MESSAGES = 80

/** After many failures a phone asks for new messages only once a minute: the test waits longer than that. */
const CALM = { timeout: 2 * PATIENCE }

const office = useOffice({ signedIn: false })
let phones: [Phone, Phone]

// Vitest calls the returned function after the tests of this file, which closes both phones.
beforeAll(async () => {
  const { boss, clerk } = office
  const chats = [await befriend(boss, clerk), await befriend(clerk, boss)]
  phones = [await boss.phone(), await clerk.phone()]
  await Promise.all(phones.map((phone, at) => phone.open(addressOfChat(chats[at]!))))
  return () => Promise.all(phones.map((phone) => phone.close()))
})

/** Random numbers between 0 and 1, the same ones for the same seed. */
function randomNumbers(seed: number) {
  let state = seed
  return () => {
    // `| 0` keeps the state within 32 bits. At the end `>>> 0` makes the mixed value unsigned, so
    // dividing by 2 ** 32 gives at least 0 and less than 1.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

function disturb(next: () => number) {
  return async (route: Route) => {
    // One number picks the fate of a request: 0.05 is aborted, 0.15 gets an error 500, 0.2 is
    // carried out but loses its answer, and 0.5 passes untouched. This leaves about 76 of 100
    // requests undisturbed.
    const luck = next()
    if (luck < 0.12) return route.abort()
    if (luck < 0.17) return route.fulfill({ status: 500, json: { code: 500, msg: '服务器出错，请稍后再试' } })
    if (luck > 0.24) return route.continue()
    return loseAnswer(route)
  }
}

async function loseAnswer(route: Route) {
  // The server may have stored the message although the phone sees a failure, so a repeat must not
  // store it twice. The error is swallowed because the server may be down.
  await route.fetch().catch(() => {})
  return route.abort()
}

/** Restarts the app until it opens: the server may be away at that moment. */
async function openAgain({ page, shown }: Phone) {
  // without a server the browser may show its own error page
  const isThere = () =>
    page.reload().then(
      () => page.url().startsWith('http'),
      () => false,
    )
  await expect.poll(isThere, { interval: 300 }).toBe(true)
  const again = page.getByRole('button', { name: '重试' })
  const isOpen = async () => {
    // The button can vanish between the check and the tap; a failed tap is ignored and the next
    // poll looks again.
    if (await again.isVisible()) await again.tap({ timeout: 1000 }).catch(() => {})
    return shown().locator('.chat-input').isVisible()
  }
  await expect.poll(isOpen, { interval: 300 }).toBe(true)
}

async function loadOlderAndRead(phone: Phone): Promise<string[]> {
  await phone
    .shown()
    .locator('.page-scroll')
    .evaluate((page) => page.scrollTo(0, page.scrollTop ? 0 : 1))
  return messagesOn(phone)
}

test('despite lost requests, closed apps and a killed server each message arrives once and in its order', async () => {
  const seed = Number(process.env.STORM) || Math.floor(Math.random() * 1e6)
  console.log(`To have this storm again: STORM=${seed}`)
  const texts = (name: string) => Array.from({ length: MESSAGES }, (_, n) => `${name}${n + 1}`)
  const names = ['老板', '店员']
  const nextKill = randomNumbers(seed + 20)
  // One kill falls in each half of the talk: with 0.5 from the generator both times, the results
  // are messages 20 and 60.
  const kills = [0, 1].map((half) => Math.floor(((half + nextKill()) * MESSAGES) / 2))
  let restarted = Promise.resolve()
  const talk = async (phone: Phone, at: number) => {
    const next = randomNumbers(seed + at)
    await phone.page.route(/\/fn\//, disturb(randomNumbers(seed + 10 + at)))
    for (const [n, text] of texts(names[at]!).entries()) {
      await sendText(phone, text)
      // Only the first talker triggers kills. The restarts are chained so that they cannot
      // overlap, but not awaited here, so both go on writing while the server is away.
      if (!at && kills.includes(n)) restarted = restarted.then(() => office.server.restart('SIGKILL'))
      if (next() < 0.07) await openAgain(phone)
      await phone.page.waitForTimeout(next() * 150)
    }
    await phone.page.unrouteAll({ behavior: 'ignoreErrors' })
  }
  await Promise.all(phones.map(talk))
  await restarted
  for (const [at, phone] of phones.entries()) {
    const mine = texts(names[at]!).map((text) => `> ${text}`)
    // Comparing the whole list finds a lost, doubled or misplaced message alike. Each try also
    // scrolls, since older messages load in parts.
    await expect.poll(async () => ownMessages(await loadOlderAndRead(phone)), CALM).toEqual(mine)
    await expect.poll(async () => othersMessages(await loadOlderAndRead(phone)), CALM).toEqual(texts(names[1 - at]!))
  }
})
