/*
 * Checks how a chat with a long log loads its older messages, and where it stays scrolled
 * meanwhile. The tests store a log on the server, open the chat on a phone, and scroll near the
 * top so that the page asks for T_friendLog records older than those shown. Some of them drop or
 * hold requests on the way, to fix the order in which things happen. Results are read from the
 * rendered lines and the scroll position. The tests share one server, and each opens and closes
 * its own phones.
 */
import { expect, test } from 'vitest'
import { drawn, hold } from './browser.ts'
import type { Phone } from './browser.ts'
import { chat, follow, others, said, say } from './chats.ts'
import { useOffice } from './office.ts'

const office = useOffice({ signedIn: false })

/** The clerk's chat with somebody to whom so much was said. */
async function longChat(count: number, textOf = (n: number) => `第${n}句`, nickname_fid = '') {
  // `n` counts from 0, so a chat of 60 runs from 第0句 to 第59句, and the tests wait for that last one
  // before they act. Id and time both derive from `n`, which keeps ids distinct and times
  // ascending.
  const item = (n: number) => ({ hasBeenSentId: `said${n}`, content: textOf(n), contentType: 1, createTime: n * 1000 })
  const log = Array.from({ length: count }, (_, n) => item(n))
  return chat(await office.clerk.store('T_friend', { nickname_fid, nickname: '老客户', state: 1, log, tpye: '个人' }))
}

const scroller = ({ shown }: Phone) => shown().locator('.page-scroll')
/**
 * Pixels left below the visible part: 0 when scrolled right down, more the further up the reader
 * is.
 */
const fromEnd = (phone: Phone) =>
  scroller(phone).evaluate((page) => page.scrollHeight - page.scrollTop - page.clientHeight)

/** What of the chat's older words is asked for gets lost, until the function is called; it says how often. */
async function loseOlder({ page }: Phone) {
  // Only requests that name T_friendLog are dropped; others to the same address pass, so the rest
  // of the app keeps working. The count is handed out through a function, since a plain number
  // would stay at 0.
  let lost = 0
  await page.route('**/fn/ZSGC', (route) => {
    if (route.request().postDataJSON().tbname !== 'T_friendLog') return route.fallback()
    lost++
    return route.abort()
  })
  return { lost: () => lost, end: () => page.unroute('**/fn/ZSGC') }
}

test('whoever waits at the top for what is older sees it come with the network', async () => {
  const phone = await office.clerk.phone()
  await phone.open(await longChat(60, (n) => `第${n}句\n\n\n\n`))
  await phone.shown().getByText('第59句').waitFor()
  const older = await loseOlder(phone)
  await scroller(phone).evaluate((page) => page.scrollTo(0, 0))
  // More than one lost request after a single scroll shows that the page tries again by itself.
  // The first line is then read while requests are still dropped, so nothing older can have come
  // before it.
  await expect.poll(older.lost).toBeGreaterThan(1)
  const first = (await said(phone))[0]
  await older.end()
  await expect.poll(async () => (await said(phone))[0]).not.toBe(first)
  await phone.close()
})

test('a chat that another page covers is not read back to its beginning', async () => {
  const phone = await office.clerk.phone()
  await phone.open(await longChat(300))
  await phone.shown().getByText('第299句').waitFor()
  await phone.open('/pages/tabbar/tabbar-2/complain/Edit?fkId=x&back=1')
  await expect.poll(phone.route).toContain('complain')
  // a single word to him gets lost, and with the network comes what was missed
  let isLost = false
  await phone.page.route('**/fn/receiveChat', (route) => {
    const isFirst = !isLost
    isLost = true
    return isFirst ? route.abort() : route.fallback()
  })
  // Set up before the message is sent, or a quick response would be missed. The aborted request
  // has no response, so it cannot fulfil this promise.
  const back = phone.page.waitForResponse('**/fn/receiveChat')
  await follow(office.boss, office.clerk)
  const item = { hasBeenSentId: 'send-word', content: '在吗', contentType: 1, createTime: 1 }
  await office.boss.call('sendChat', { receiver: office.clerk.user._id, item })
  await back
  await phone.tap('返回')
  const first = (await said(phone))[0]
  await scroller(phone).evaluate((page) => page.scrollTo(0, 0))
  await expect.poll(async () => (await said(phone))[0]).not.toBe(first)
  // Of 300 stored messages fewer than 100 are on the page: the scroll to the top has brought a
  // further part, not the whole log.
  expect((await said(phone)).length).toBeLessThan(100)
  await phone.close()
})

test('what is being read stays in its place while older words come, also where the browser does not see to it', async () => {
  const phone = await office.clerk.phone()
  // few come at first where they are long
  await phone.open(await longChat(60, (n) => `第${n}句${n > 54 ? '很长'.repeat(1700) : ''}`))
  await phone.shown().getByText('第59句').waitFor()
  // Turns off the browser's own scroll anchoring, so that only the app can keep the line in its
  // place.
  await phone.page.addStyleTag({ content: '.page-scroll { overflow-anchor: none }' })
  const lines = phone.shown().locator('.chat-line')
  const count = await lines.count()
  // A handle stays with this one element. The locator would look again each time, and find an
  // older line once some have been put in front.
  const first = (await lines.first().elementHandle())!
  const before = await scroller(phone).evaluate((page, line) => {
    page.scrollTo(0, 300)
    return (line as HTMLElement).getBoundingClientRect().y
  }, first)
  await expect.poll(() => lines.count()).toBeGreaterThan(count)
  await expect.poll(async () => Math.abs((await first.boundingBox())!.y - before)).toBeLessThan(5)
  await phone.close()
})

test('whoever reads what is older goes on reading, also when he writes on another device', async () => {
  const phone = await office.clerk.phone()
  await phone.open(await longChat(60, (n) => `第${n}句\n\n\n\n`, 'customer'))
  await phone.shown().getByText('第59句').waitFor()
  const count = (await said(phone)).length
  await scroller(phone).evaluate((page) => page.scrollTo(0, 0))
  await expect.poll(async () => (await said(phone)).length).toBeGreaterThan(count)
  const item = { hasBeenSentId: 'send-elsewhere', content: '别处写的', contentType: 1, createTime: 1 }
  // Sent through the clerk's session and not typed on the phone, so to the phone it comes from
  // elsewhere.
  await office.clerk.call('sendChat', { receiver: 'customer', item })
  await expect.poll(() => said(phone)).toContain('> 别处写的')
  await drawn(phone.page)
  expect(await fromEnd(phone)).toBeGreaterThan(400)
  await phone.close()
})

test('whoever leaves a chat while older words are on their way comes back to what he was reading', async () => {
  const phone = await office.clerk.phone()
  await phone.open(await longChat(60, (n) => `第${n}句${n > 54 ? '很长'.repeat(1700) : ''}`))
  await phone.shown().getByText('第59句').waitFor()
  const first = (await phone.shown().locator('.chat-line').first().elementHandle())!
  const come = await hold(phone.page, '**/fn/ZSGC', /T_friendLog/)
  // Must be listening before the scroll below, which is what triggers the request.
  const asked = phone.page.waitForRequest((request) => !!request.postData()?.includes('T_friendLog'))
  const before = await scroller(phone).evaluate((page, line) => {
    page.scrollTo(0, 300)
    return (line as HTMLElement).getBoundingClientRect().y
  }, first)
  await asked
  await phone.open('/pages/tabbar/tabbar-2/complain/Edit?fkId=x&back=1')
  await expect.poll(phone.route).toContain('complain')
  const older = phone.page.waitForResponse((answer) => !!answer.request().postData()?.includes('T_friendLog'))
  come()
  await (await older).finished()
  await drawn(phone.page)
  await phone.tap('返回')
  await expect.poll(async () => (await said(phone)).length).toBeGreaterThan(10)
  await expect.poll(async () => Math.abs((await first.boundingBox())!.y - before)).toBeLessThan(5)
  await phone.close()
})

test('whoever comes back to a chat finds what was said meanwhile, where he had seen all before', async () => {
  const { boss, clerk } = office
  const [ours, theirs] = [await follow(boss, clerk), await follow(clerk, boss)]
  const [here, there] = [await boss.phone(), await clerk.phone()]
  await Promise.all([here.open(chat(ours)), there.open(chat(theirs))])
  const texts = (from: number) => Array.from({ length: 12 }, (_, n) => `${from + n}号`)
  for (const text of texts(10)) await say(here, text)
  await expect.poll(async () => others(await said(there)).at(-1)).toBe('21号')
  await there.open('/pages/tabbar/tabbar-2/complain/Edit?fkId=x&back=1')
  await expect.poll(there.route).toContain('complain')
  for (const text of texts(30)) await say(here, text)
  // Looks in the whole page and not in `shown()`, because the chat is covered at this moment.
  // Reading text contents does not need the lines to be visible.
  await expect.poll(() => there.page.locator('.chat-line').allTextContents()).toContain('41号')
  await there.tap('返回')
  await expect.poll(there.route).toContain('chat')
  const unread = async () => Number((await clerk.first('T_friend', { _id: theirs }))!.infoCount)
  await expect.poll(unread).toBe(0)
  await expect.poll(() => fromEnd(there)).toBeLessThan(5)
  await Promise.all([here, there].map((phone) => phone.close()))
})
