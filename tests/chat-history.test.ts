/*
 * Opens long chats in a real browser and checks which messages load and where the list stands
 * before and after an event. All tests but the last write a ready log into the clerk's `T_friend`
 * table with `longChat`, so no message has to be typed first; the last one lets two friends write
 * to each other. Requests for older messages are told apart by the name `T_friendLog` in their
 * body, which lets a test lose or hold them while other calls pass. Loading and layout go on after
 * a step has returned, so most results are polled.
 */
import { expect, test } from 'vitest'
import { nextFrames, holdRequests } from './browser.ts'
import type { Phone } from './browser.ts'
import { addressOfChat, befriend, othersMessages, messagesOn, sendText } from './chats.ts'
import { useOffice } from './office.ts'

const office = useOffice({ signedIn: false })

/** Gives the clerk a chat with `count` messages, and returns its address. */
async function longChat(count: number, textOf = (n: number) => `第${n}句`, nickname_fid = '') {
  // Index and time grow together, so the order of the log is also the order in time: n = 59 gives
  // `said59`, 第59句 and 59000. The ids differ within a chat, so no two entries can be taken for the
  // same message.
  const item = (n: number) => ({ hasBeenSentId: `said${n}`, content: textOf(n), contentType: 1, createTime: n * 1000 })
  const log = Array.from({ length: count }, (_, n) => item(n))
  return addressOfChat(
    await office.clerk.store('T_friend', { nickname_fid, nickname: '老客户', state: 1, log, tpye: '个人' }),
  )
}

const scroller = ({ shown }: Phone) => shown().locator('.page-scroll')
/**
 * Pixels that are still hidden below the visible part. With a content height of 2000, a scroll
 * position of 1500 and a visible height of 500 the result is 0, the end of the chat.
 */
const fromEnd = (phone: Phone) =>
  scroller(phone).evaluate((page) => page.scrollHeight - page.scrollTop - page.clientHeight)

/** Requests for older messages get lost until the test calls `end`; `lost` counts them. */
async function loseOlder({ page }: Phone) {
  // The count is handed out as a function, so that `expect.poll` reads its current value at each
  // try and not the 0 of the start.
  let lost = 0
  await page.route('**/fn/ZSGC', (route) => {
    // Calls for other tables go to the same address, so only the body can tell them apart. They
    // fall back to earlier handlers or to the network.
    if (route.request().postDataJSON().tbname !== 'T_friendLog') return route.fallback()
    lost++
    return route.abort()
  })
  return { lost: () => lost, end: () => page.unroute('**/fn/ZSGC') }
}

test('a long chat can be scrolled back to its beginning, and does not jump while older messages load', async () => {
  const phone = await office.clerk.phone()
  // The held pictures arrive after the scrolling below is done, which makes them change the page
  // at a chosen moment.
  const release = await holdRequests(phone.page, '**/head.png')
  // Waiting for the `load` event could hang here, because that event waits for pictures that are
  // held back; `commit` returns as soon as the page begins to arrive.
  await phone.page.goto(`/#${await longChat(60)}`, { waitUntil: 'commit' })
  const lines = phone.shown().locator('.chat-line')
  await lines.filter({ hasText: '第59句' }).waitFor()
  const list = scroller(phone)
  // the newest messages, which load first, fill more than the screen
  await expect.poll(() => list.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(400)
  // A handle stays with this one element. The locator `lines.first()` would find another line as
  // soon as older messages are put above it.
  const first = (await lines.first().elementHandle())!
  const count = await lines.count()
  expect(count).toBeLessThan(60)
  // Scrolling and measuring happen in one call in the page, so no older messages can be inserted
  // between the two.
  const before = await list.evaluate((page, line) => {
    page.scrollTo(0, 300)
    return (line as HTMLElement).getBoundingClientRect().y
  }, first)
  await expect.poll(() => lines.count()).toBeGreaterThan(count)
  await expect.poll(async () => Math.abs((await first.boundingBox())!.y - before)).toBeLessThan(5)
  await expect
    .poll(async () => {
      // Alternates between 0 and 1, because scrolling to the place where the list already stands
      // fires no scroll event. A list at 0 goes to 1, and at the next try back to 0, so loading is
      // triggered again until 第0句 is there.
      await list.evaluate((page) => page.scrollTo(0, page.scrollTop ? 0 : 1))
      return (await messagesOn(phone))[0]
    })
    .toBe('第0句')

  // The list stands 100 pixels above its end, so a jump to the end would show. The position is
  // read back, since the browser may round it.
  const place = await list.evaluate((page) => {
    page.scrollTo(0, page.scrollHeight - page.clientHeight - 100)
    return page.scrollTop
  })
  release()
  const face = lines.last().locator('.chat-speaker')
  // `naturalWidth` is 0 until the picture has been loaded and decoded. Without this wait the
  // position could be compared before the picture had any effect.
  await expect.poll(() => face.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBeGreaterThan(0)
  await nextFrames(phone.page)
  expect(await list.evaluate(({ scrollTop }) => scrollTop)).toBe(place)
  // scrolling to a sender's name, which only screen readers read, moves the chat and not the app
  await phone
    .shown()
    .locator('.chat-who')
    .last()
    .evaluate((name) => name.scrollIntoView())
  expect(await phone.page.locator('.pages').evaluate(({ scrollTop }) => scrollTop)).toBe(0)
})

test('a user who waits at the top of a chat gets the older messages as soon as there is a network', async () => {
  const phone = await office.clerk.phone()
  await phone.open(await longChat(60, (n) => `第${n}句\n\n\n\n`))
  await phone.shown().getByText('第59句').waitFor()
  // Comes after the newest messages are on the screen, so that their own request is not lost.
  const older = await loseOlder(phone)
  await scroller(phone).evaluate((page) => page.scrollTo(0, 0))
  // A second lost request shows that the first repeat has failed too. The messages that appear
  // later must come from a further attempt.
  await expect.poll(older.lost).toBeGreaterThan(1)
  const first = (await messagesOn(phone))[0]
  await older.end()
  // Nothing scrolls the list after the network is back, so the app has to ask again without a new
  // scroll event.
  await expect.poll(async () => (await messagesOn(phone))[0]).not.toBe(first)
})

test('older messages load as soon as there is a network, also on a screen too high to scroll', async () => {
  const phone = await office.clerk.phone()
  await phone.page.setViewportSize({ width: 390, height: 5000 })
  // The loss begins before the chat opens, because on this screen older messages are wanted
  // without any scrolling. The final check for 第0句 needs all 60 messages, not just the next batch.
  const older = await loseOlder(phone)
  await phone.open(await longChat(60))
  // the app repeats a lost request once by itself, and then waits until the server can be reached
  await expect.poll(older.lost).toBeGreaterThan(1)
  await older.end()
  await expect.poll(async () => (await messagesOn(phone))[0]).toBe('第0句')
})

test('a chat that is covered by another page does not go on loading older messages', async () => {
  const phone = await office.clerk.phone()
  // The log is far longer than the limit of 100 that is checked at the end, so loading in the
  // background would exceed it.
  await phone.open(await longChat(300))
  await phone.shown().getByText('第299句').waitFor()
  await phone.open('/pages/tabbar/tabbar-2/complain/Edit?fkId=x&back=1')
  await expect.poll(phone.route).toContain('complain')
  // when the server is back after a lost request, all pages try to load what they lack
  let isLost = false
  await phone.page.route('**/fn/receiveChat', (route) => {
    // The flag is read and set without an `await` between, so exactly one request is aborted, even
    // if two come close together.
    const isFirst = !isLost
    isLost = true
    return isFirst ? route.abort() : route.fallback()
  })
  // The wait starts before the message is sent, or its answer could be missed. An aborted request
  // has no response and does not end it.
  const back = phone.page.waitForResponse('**/fn/receiveChat')
  await befriend(office.boss, office.clerk)
  const item = { hasBeenSentId: 'send-word', content: '在吗', contentType: 1, createTime: 1 }
  await office.boss.call('sendChat', { receiver: office.clerk.user._id, item })
  await back
  await phone.tap('返回')
  const first = (await messagesOn(phone))[0]
  await scroller(phone).evaluate((page) => page.scrollTo(0, 0))
  await expect.poll(async () => (await messagesOn(phone))[0]).not.toBe(first)
  expect((await messagesOn(phone)).length).toBeLessThan(100)
})

test('a chat does not jump while older messages load, also in browsers without scroll anchoring', async () => {
  const phone = await office.clerk.phone()
  // of very long messages only a few load at first
  await phone.open(await longChat(60, (n) => `第${n}句${n > 54 ? '很长'.repeat(1700) : ''}`))
  await phone.shown().getByText('第59句').waitFor()
  // With anchoring off the browser no longer corrects the position when lines are inserted above,
  // so the app alone must keep the line in place.
  await phone.page.addStyleTag({ content: '.page-scroll { overflow-anchor: none }' })
  const lines = phone.shown().locator('.chat-line')
  const count = await lines.count()
  const first = (await lines.first().elementHandle())!
  const before = await scroller(phone).evaluate((page, line) => {
    page.scrollTo(0, 300)
    return (line as HTMLElement).getBoundingClientRect().y
  }, first)
  await expect.poll(() => lines.count()).toBeGreaterThan(count)
  await expect.poll(async () => Math.abs((await first.boundingBox())!.y - before)).toBeLessThan(5)
})

test('a user who reads old messages is not scrolled down by a message that he sends from another device', async () => {
  const phone = await office.clerk.phone()
  // The partner's id is the `receiver` of the later `sendChat` call, which ties that message to
  // this chat.
  await phone.open(await longChat(60, (n) => `第${n}句\n\n\n\n`, 'customer'))
  await phone.shown().getByText('第59句').waitFor()
  const count = (await messagesOn(phone)).length
  await scroller(phone).evaluate((page) => page.scrollTo(0, 0))
  await expect.poll(async () => (await messagesOn(phone)).length).toBeGreaterThan(count)
  const item = { hasBeenSentId: 'send-elsewhere', content: '别处写的', contentType: 1, createTime: 1 }
  await office.clerk.call('sendChat', { receiver: 'customer', item })
  await expect.poll(() => messagesOn(phone)).toContain('> 别处写的')
  await nextFrames(phone.page)
  // The new message is in the list, yet its end is still more than 400 pixels away, so the list
  // did not follow it.
  expect(await fromEnd(phone)).toBeGreaterThan(400)
})

test('a user who leaves a chat while older messages load comes back to the place where he was reading', async () => {
  const phone = await office.clerk.phone()
  await phone.open(await longChat(60, (n) => `第${n}句${n > 54 ? '很长'.repeat(1700) : ''}`))
  await phone.shown().getByText('第59句').waitFor()
  const first = (await phone.shown().locator('.chat-line').first().elementHandle())!
  const release = await holdRequests(phone.page, '**/fn/ZSGC', /T_friendLog/)
  const asked = phone.page.waitForRequest((request) => !!request.postData()?.includes('T_friendLog'))
  const before = await scroller(phone).evaluate((page, line) => {
    page.scrollTo(0, 300)
    return (line as HTMLElement).getBoundingClientRect().y
  }, first)
  // The request must be on its way before the user leaves; otherwise the page would be covered
  // before any loading had begun.
  await asked
  await phone.open('/pages/tabbar/tabbar-2/complain/Edit?fkId=x&back=1')
  await expect.poll(phone.route).toContain('complain')
  const older = phone.page.waitForResponse((answer) => !!answer.request().postData()?.includes('T_friendLog'))
  release()
  // `finished` waits for the whole body, and the frames after it let the covered page work on the
  // answer before the user returns.
  await (await older).finished()
  await nextFrames(phone.page)
  await phone.tap('返回')
  await expect.poll(async () => (await messagesOn(phone)).length).toBeGreaterThan(10)
  await expect.poll(async () => Math.abs((await first.boundingBox())!.y - before)).toBeLessThan(5)
})

test('a user who comes back to a chat that he had read to its end sees the newest messages', async () => {
  const { boss, clerk } = office
  const [ours, theirs] = [await befriend(boss, clerk), await befriend(clerk, boss)]
  const [here, there] = [await boss.phone(), await clerk.phone()]
  await Promise.all([here.open(addressOfChat(ours)), there.open(addressOfChat(theirs))])
  // Twelve numbered texts: `texts(10)` runs from 10号 to 21号 and `texts(30)` from 30号 to 41号, so
  // the two rounds share no text.
  const texts = (from: number) => Array.from({ length: 12 }, (_, n) => `${from + n}号`)
  for (const text of texts(10)) await sendText(here, text)
  await expect.poll(async () => othersMessages(await messagesOn(there)).at(-1)).toBe('21号')
  await there.open('/pages/tabbar/tabbar-2/complain/Edit?fkId=x&back=1')
  await expect.poll(there.route).toContain('complain')
  for (const text of texts(30)) await sendText(here, text)
  // Searches the whole page instead of `shown()`, because the chat is covered at this moment. The
  // wait proves that the second round arrived before the user came back.
  await expect.poll(() => there.page.locator('.chat-line').allTextContents()).toContain('41号')
  await there.tap('返回')
  await expect.poll(there.route).toContain('chat')
  const unread = async () => Number((await clerk.first('T_friend', { _id: theirs }))!.infoCount)
  await expect.poll(unread).toBe(0)
  await expect.poll(() => fromEnd(there)).toBeLessThan(5)
})
