/*
 * Checks writing, pictures, voice messages, deleting and blocking in a chat between a boss with
 * one phone and a clerk with two devices. The three pages are opened once and shared, so messages
 * pile up from test to test; most checks therefore look at the last lines or at a count taken
 * before. A test that cuts the network, adds routes or leaves the chat has to restore this for the
 * next one. Tests that need a fresh app or a changed browser open a phone of their own.
 */
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { BLOCKED } from '#model/chat.ts'
import { FILES } from '#model/files.ts'
import { holdRequests } from './browser.ts'
import type { Phone } from './browser.ts'
import {
  startRecording,
  addressOfChat,
  befriend,
  othersMessages,
  ownMessages,
  messagesOn,
  sendText,
  sendPictures,
  sendVoice,
} from './chats.ts'
import { pauseToRead } from './hands.ts'
import { useOffice } from './office.ts'

const LOGO = 'app/static/logo.png'

const office = useOffice({ signedIn: false })
/**
 * `clerk` and `tablet` are signed in as the same user, so they must show the same messages.
 */
let boss: Phone, clerk: Phone, tablet: Phone

/** The chat of boss and clerk has a record in the boss's list (`ours`), and one in the clerk's (`theirs`). */
let ours: string, theirs: string

beforeAll(async () => {
  ours = await befriend(office.boss, office.clerk)
  theirs = await befriend(office.clerk, office.boss)
  ;[boss, clerk, tablet] = await Promise.all([office.boss, office.clerk, office.clerk].map((who) => who.phone()))
  await Promise.all([
    boss.open(addressOfChat(ours)),
    clerk.open(addressOfChat(theirs)),
    tablet.open(addressOfChat(theirs)),
  ])
})
// If the setup fails halfway some phones are undefined, and `?.` lets the others still be closed.
afterAll(() => Promise.all([boss, clerk, tablet].map((phone) => phone?.close())))

/**
 * Changes the clerk's own record of the boss. `theirs` is read at the time of the call, which
 * matters because a later test gives it a new value.
 */
const setStateOfBoss = (state: number) =>
  office.clerk.ask({ tbname: 'T_friend', M_action: 'XiuGai', matchObj: { _id: theirs }, contentObj: { state } })

const asOwn = (texts: string[]) => texts.map((text) => `> ${text}`)

/** Runs in the page. Browsers refuse the microphone with an error of this name. */
const refuse = (name: string) => () => Promise.reject(Object.assign(new Error(), { name }))

// A test before may have reloaded a page or gone back to the chat, so the next one waits until all
// three can be written on.
beforeEach(async () => {
  for (const phone of [boss, clerk, tablet]) await phone.shown().locator('.chat-input').waitFor()
})

test('two friends write at the same time: every device shows all messages once, those of each friend in the order in which he wrote them', async () => {
  const texts = (name: string) => [1, 2, 3, 4].map((n) => `${name}${n}`)
  const write = async (phone: Phone, name: string) => {
    for (const text of texts(name)) await sendText(phone, text)
  }
  await Promise.all([write(boss, '老板'), write(clerk, '店员')])
  for (const phone of [clerk, tablet]) {
    await expect.poll(async () => ownMessages(await messagesOn(phone))).toEqual(asOwn(texts('店员')))
    await expect.poll(async () => othersMessages(await messagesOn(phone))).toEqual(texts('老板'))
  }
  await expect.poll(async () => othersMessages(await messagesOn(boss))).toEqual(texts('店员'))
  // The two writers' messages may be mixed in different ways from run to run, but both devices of
  // the clerk must show the same mix.
  expect(await messagesOn(tablet)).toEqual(await messagesOn(clerk))
})

test('a picture and a voice message arrive, and can be seen and heard', async () => {
  // the user has just sent a message: the app ignores a fast second tap in the same place
  await pauseToRead()
  await sendPictures(boss, LOGO)
  const picture = clerk.shown().getByLabel('图片').locator('img')
  // A width above 0 means that the clerk's browser has loaded and decoded the picture, not just
  // made a place for it.
  await expect.poll(() => picture.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBeGreaterThan(0)

  await startRecording(boss)
  // the voice message lasts a second
  await boss.page.waitForTimeout(1200)
  await boss.page.mouse.up()
  await boss.tap('打字')
  const voice = clerk.shown().getByLabel(/语音 \d+ 秒/)
  await voice.waitFor()
  const address = (await office.clerk.find('T_friendLog', { sid: theirs, contentType: 2 }))[0]!.content
  // Decodes the file itself in the clerk's browser, so the length comes from the sound and not
  // from the label of the message. An offline context does this without playing anything.
  const seconds = clerk.page.evaluate(async (from) => {
    const sound = await (await fetch(from)).arrayBuffer()
    return (await new OfflineAudioContext(1, 1, 44100).decodeAudioData(sound)).duration
  }, address)
  expect(await seconds).toBeGreaterThan(1)

  // if its file does not load, the next tap tries again
  await clerk.page.route(`**${address}`, (route) => route.abort())
  await voice.tap()
  await clerk.says('播放失败')
  await clerk.page.unroute(`**${address}`)
  await voice.tap()
  await clerk.shown().locator('.is-playing').waitFor()
})

test('a recording that a call interrupts is kept, and sent if its speaker agrees', async () => {
  const voices = (phone: Phone) => phone.shown().getByLabel(/语音 \d+ 秒/)
  const before = await voices(clerk).count()
  // The first recording is held back and the second one sent, which is why the clerk has one more
  // voice message after the loop and not two.
  for (const answer of ['先不发', '发送']) {
    await startRecording(boss)
    // The browser fires `pointercancel` when it takes a touch away from the page. The mouse button
    // is really still down, so it is released afterwards and the next round can press it again.
    await boss.shown().locator('.talk-button').dispatchEvent('pointercancel')
    await boss.page.mouse.up()
    await boss.says('录音被打断')
    await boss.page.getByRole('button', { name: answer, exact: true }).tap()
  }
  await expect.poll(() => voices(clerk).count()).toBe(before + 1)
  await boss.page.reload()
  // after a restart the app offers the recording that the user has not sent
  await boss.shown().getByText('未发送，录音被打断').waitFor()
  await boss.tap('重新发送')
  await expect.poll(() => voices(clerk).count()).toBe(before + 2)
})

test('a user who types a message and then speaks instead sends only what he has said', async () => {
  const field = boss.shown().getByLabel('消息', { exact: true })
  // The text field may be hidden because a test before ended with the button for speaking; the
  // switch is tapped only then.
  if (await boss.button('打字').isVisible()) await boss.tap('打字')
  await field.fill('半句')
  await sendVoice(boss)
  expect(await field.inputValue()).toBe('半句')
  // The draft would otherwise stay in the shared page and could be sent by a later test.
  await field.fill('')
})

test('a user who speaks for the first time, and without a network, is recorded all the same', async () => {
  const voices = clerk.shown().getByLabel(/语音 \d+ 秒/)
  const before = await voices.count()
  // The boss has already spoken on his shared phone, so speaking for the first time needs a new
  // one.
  const phone = await office.boss.phone()
  await phone.open(addressOfChat(ours))
  await phone.button('说话').waitFor()
  expect(await phone.button('按住 说话').count()).toBe(0)
  // Waits until the page has stopped loading. Going offline earlier could cut off a download that
  // was still under way.
  await phone.page.waitForLoadState('networkidle')
  await phone.page.context().setOffline(true)
  await startRecording(phone)
  await phone.page.mouse.up()
  await phone.button('重新发送').waitFor()
  await phone.page.context().setOffline(false)
  // Nobody taps 重新发送: the recording goes out by itself once the network is back.
  await expect.poll(() => voices.count()).toBe(before + 1)
  await phone.close()
})

test('a user who copies a picture gets an address that other apps can open', async () => {
  // Replaces the clipboard function in the page with one that notes the text. The list hangs on
  // `window`, so that a later call can read it by its name.
  await boss.page.evaluate(() => {
    const copied: string[] = []
    Object.assign(window, { copied })
    navigator.clipboard.writeText = async (text) => void copied.push(text)
  })
  await pauseToRead()
  // Leaves out pictures that are still being sent or have failed. The count therefore rises when
  // the upload is done, and the last match is a picture that has its address on the server.
  const sent = boss.shown().locator('.chat-line:not(:has(.chat-sending, .chat-again)) .chat-picture')
  const before = await sent.count()
  await sendPictures(boss, LOGO)
  await expect.poll(() => sent.count()).toBeGreaterThan(before)
  // Holding the button for 700 ms is a long press, which opens the menu of the message.
  await sent.last().click({ delay: 700 })
  await boss.page.locator('.message-menu:visible').getByText('复制', { exact: true }).tap()
  await boss.says('已复制到剪切板')
  // The pattern begins with the address of the server: a path alone would work inside the app but
  // not in another one.
  const isWhole = new RegExp(`^${office.server.address}${FILES}.+/logo.png$`)
  expect(await boss.page.evaluate('copied')).toEqual([expect.stringMatching(isWhole)])
})

test('a moving picture is shown; a file that browsers cannot show is listed by name and can be downloaded', async () => {
  const dot = Buffer.from('R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw==', 'base64')
  // The bytes of the second file are plain text, so no browser can draw them. Its name contains a
  // space, which must come through upload and download unchanged.
  await sendPictures(boss, [
    { name: '跳舞.gif', mimeType: 'image/gif', buffer: dot },
    { name: '门 面.heic', mimeType: 'image/heic', buffer: Buffer.from('no picture here') },
  ])
  await clerk.shown().locator('.chat-picture img[src$=".gif"]').waitFor()
  // The wait begins before the tap, since a quick download could otherwise start unnoticed.
  const download = clerk.page.waitForEvent('download')
  await clerk.shown().getByText('门 面.heic').tap()
  expect((await download).suggestedFilename()).toBe('门 面.heic')
})

test('of three pictures the refused one is named and can be sent again; the others arrive', async () => {
  const pictures = clerk.shown().getByLabel('图片')
  const before = await pictures.count()
  // The name stands encoded in the address of the upload, so the pattern needs it encoded as well.
  const refused = `**${FILES}?name=${encodeURIComponent('二.png')}`
  await boss.page.route(refused, (route) => route.fulfill({ status: 413, json: { msg: '内容过长' } }))
  const last = `**${FILES}?name=${encodeURIComponent('三.png')}`
  let goOn = () => {}
  // The promise hands its `resolve` to `goOn` at once, so the third upload stands still until the
  // test calls it.
  const waits = new Promise<void>((resolve) => (goOn = resolve))
  await boss.page.route(last, async (route) => {
    await waits
    await route.continue()
  })
  const buffer = readFileSync(LOGO)
  await sendPictures(
    boss,
    ['一', '二', '三'].map((name) => ({ name: `${name}.png`, mimeType: 'image/png', buffer })),
  )
  await boss.says('《二.png》发送失败，内容过长')
  // One of three: the second is refused and the third still waits. It becomes two when the third
  // may go on, and three when the refused one is sent again.
  await expect.poll(() => pictures.count()).toBe(before + 1)
  // the user opens the drawer of tools, which stays open when the upload ends
  await boss.tap('更多')
  goOn()
  await expect.poll(() => pictures.count()).toBe(before + 2)
  // This button can be tapped only while the drawer is open, so the tap also proves that the end
  // of the upload did not close it.
  await boss.tap('收起')
  for (const address of [refused, last]) await boss.page.unroute(address)
  await boss.tap('重新发送')
  await expect.poll(() => pictures.count()).toBe(before + 3)
})

test('a picture is sent although its sender leaves the chat during the upload', async () => {
  const pictures = clerk.shown().getByLabel('图片')
  const before = await pictures.count()
  const release = await holdRequests(boss.page, `**${FILES}?name=*`)
  await sendPictures(boss, LOGO)
  // Makes sure that the upload has begun before the user goes back.
  await boss.shown().getByLabel('正在发送').waitFor()
  await boss.tap('返回')
  await expect.poll(boss.route).not.toContain('chat')
  release()
  await expect.poll(() => pictures.count()).toBe(before + 1)
  // The following tests expect the boss in this chat.
  await boss.open(addressOfChat(ours))
})

// The function in the second column runs in the page, not in the test: it takes away the
// microphone in one of three ways before the app starts.
test.each([
  ['no safe connection', () => Object.defineProperty(navigator, 'mediaDevices', { value: undefined }), '连接不安全'],
  ['no microphone', () => (navigator.mediaDevices.getUserMedia = refuse('NotFoundError')), '没有找到麦克风'],
  [
    'no permission to record',
    () => (navigator.mediaDevices.getUserMedia = refuse('NotAllowedError')),
    '没有麦克风权限',
  ],
])('with %s nothing is recorded, and the user is told why', async (_, prepare, reason) => {
  const phone = await office.clerk.phone()
  // The functions reach the page as source text, without the variables around them. `refuse` is
  // therefore defined there under the same name, because two of the `prepare` functions call it.
  await phone.page.addInitScript(`var refuse = ${refuse}; (${prepare})()`)
  await phone.open(addressOfChat(theirs))
  await phone.tap('说话')
  const { x, y } = (await phone.button('按住 说话').boundingBox())!
  // `boundingBox` gives the upper left corner, so the offset moves the mouse into the button.
  await phone.page.mouse.move(x + 50, y + 20)
  await phone.page.mouse.down()
  await phone.says(reason)
  expect(await phone.page.getByText('正在录音').count()).toBe(0)
})

test('messages written without a network wait in their order and are sent once', async () => {
  await boss.page.context().setOffline(true)
  await sendText(boss, '没有网络')
  await sendText(boss, '还是没有')
  await expect.poll(() => boss.button('重新发送').count()).toBe(2)
  await boss.shown().getByText('未发送，请检查网络！').waitFor()
  await boss.page.context().setOffline(false)
  // No one taps 重新发送; the order of the last two lines shows that the waiting messages went out in
  // the order of writing.
  await expect.poll(async () => (await messagesOn(clerk)).slice(-2)).toEqual(['没有网络', '还是没有'])
  await expect.poll(() => boss.button('重新发送').count()).toBe(0)

  let isLost = true
  await boss.page.route('**/fn/sendChat', async (route) => {
    // The request is carried out first and its answer dropped afterwards, so the server has the
    // message while the phone believes it lost. The repeat passes, and the clerk must still have
    // the text once.
    const answer = await route.fetch()
    if (isLost) await route.abort()
    else await route.fulfill({ response: answer })
    isLost = false
  })
  await sendText(boss, '答复丢失')
  await expect.poll(async () => (await messagesOn(boss)).at(-1)).toBe('> 答复丢失')
  await boss.page.unroute('**/fn/sendChat')
  await expect.poll(async () => (await messagesOn(clerk)).filter((text) => text === '答复丢失')).toHaveLength(1)
})

test('a message that was unsent when the app closed is sent before those written after the next start', async () => {
  // The first message cannot leave the phone, so it survives the reload only if the app has stored
  // it.
  await boss.page.route('**/fn/sendChat', (route) => route.abort())
  await sendText(boss, '一')
  await boss.page.reload()
  await boss.page.unroute('**/fn/sendChat')
  // After the restart sending works again but receiving does not, so the second message is written
  // while the app cannot fetch what is new.
  await boss.page.route('**/fn/receiveChat', (route) => route.abort())
  await sendText(boss, '二')
  await boss.shown().getByText('二', { exact: true }).waitFor()
  await boss.page.unroute('**/fn/receiveChat')
  // Own messages begin with `> `. Taking the last character turns both `> 一` and `一` into 一, so
  // the same result is expected on both phones.
  for (const phone of [boss, clerk])
    await expect
      .poll(async () => (await messagesOn(phone)).slice(-2).map((text) => text.slice(-1)))
      .toEqual(['一', '二'])
})

test('a message is sent in its writer’s name although another window has signed in another user', async () => {
  // the user writes before the phone learns that another user is signed in
  const release = await holdRequests(boss.page, '**/fn/**')
  const other = await boss.page.context().newPage()
  await other.goto('/')
  // Pages of one context share their `localStorage`, so this token replaces the boss's in the
  // first window too. It is stored as JSON, with its quotes.
  await other.evaluate((token) => localStorage.setItem('app:uni_id_token', token), JSON.stringify(office.clerk.token))
  await other.close()
  // Listens before the held requests are released, because the restart may follow at once.
  const restarted = boss.page.waitForEvent('load')
  await sendText(boss, '谁在写')
  release()
  await restarted
  // the restarted page is signed in as the boss again, and sends his message
  await expect.poll(async () => (await messagesOn(clerk)).at(-1)).toBe('谁在写')
})

test('messages that arrive while the app is in the background count as unread until the user returns', async () => {
  // A property on `document` itself hides the built-in, read-only one. It must be configurable, or
  // the second turn could not define it again. Setting it fires no event, so that is sent by hand.
  const turn = ({ page }: Phone, state: string) =>
    page.evaluate((visibilityState) => {
      Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
  // A record without `infoCount` gives NaN, which `|| 0` turns into 0.
  const unread = async () => Number((await office.clerk.first('T_friend', { _id: theirs }))!.infoCount || 0)
  await expect.poll(unread).toBe(0)
  // Both devices must be hidden: one visible chat would be enough to mark the message as read.
  for (const phone of [clerk, tablet]) await turn(phone, 'hidden')
  await sendText(boss, '有人吗')
  await expect.poll(async () => (await messagesOn(clerk)).at(-1)).toBe('有人吗')
  // The message is already in the list of the hidden page, so showing it there must not count as
  // reading it.
  expect(await unread()).toBe(1)
  await turn(clerk, 'visible')
  await expect.poll(unread).toBe(0)
  // The clerk's return alone has cleared the count; the tablet is turned back for the tests that
  // follow.
  await turn(tablet, 'visible')
})

test('messages that are sent before, during and after a crash of the server arrive once each', async () => {
  const texts = ['断前', '断中', '断后']
  await sendText(boss, texts[0]!)
  // Not awaited, so that the second text is written while the server is down or starting. The
  // third follows when it is up again.
  const restarted = office.server.restart('SIGKILL')
  await sendText(boss, texts[1]!)
  await restarted
  await sendText(boss, texts[2]!)
  for (const phone of [clerk, tablet])
    await expect.poll(async () => (await messagesOn(phone)).filter((text) => text.startsWith('断'))).toEqual(texts)
})

test('a user who deletes a message deletes it on all his devices, and not on his friend’s', async () => {
  await sendText(boss, '删掉我')
  await clerk.shown().locator('.chat-bubble', { hasText: '删掉我' }).click({ delay: 700 })
  await clerk.page.locator('.message-menu:visible').getByText('删除', { exact: true }).tap()
  for (const phone of [clerk, tablet]) await expect.poll(() => messagesOn(phone)).not.toContain('删掉我')
  // Checked after the message has gone from both devices of the clerk, so the deletion has been
  // carried out by then.
  expect(await messagesOn(boss)).toContain('> 删掉我')
})

test('after an outage an open chat shows all missed messages below the old ones, while the user’s own message still waits', async () => {
  // Empties the boss's side of the chat, so that after the reload his list can be compared as a
  // whole: it holds just 第一句.
  await office.boss.ask({ tbname: 'T_friend', M_action: 'XiuGai', matchObj: { _id: ours }, contentObj: { log: [] } })
  await sendText(boss, '第一句')
  const isAll = boss.page.waitForResponse((answer) => !!answer.request().postData()?.includes('T_friendLog'))
  await boss.page.reload()
  await (await isAll).finished()
  await expect.poll(() => messagesOn(boss)).toEqual(['> 第一句'])
  // Both directions fail from here on: the boss's message stays on his phone, and he learns
  // nothing of the twelve that the clerk sends.
  for (const name of ['sendChat', 'receiveChat']) await boss.page.route(`**/fn/${name}`, (route) => route.abort())
  await sendText(boss, '发不出')
  await boss.shown().getByLabel('正在发送').waitFor()
  // The times 0 to 11 lie far before that of 第一句, so a list sorted by them would put these
  // messages on top. The test expects them below.
  const item = (n: number) => ({ hasBeenSentId: `send-gap${n}`, content: `停${n}`, contentType: 1, createTime: n })
  for (let n = 0; n < 12; n++) await office.clerk.call('sendChat', { receiver: office.boss.user._id, item: item(n) })
  await boss.page.unroute('**/fn/receiveChat')
  await expect.poll(() => messagesOn(boss)).toContain('停11')
  const scroller = boss.shown().locator('.page-scroll')
  // Moves between 0 and 1, since a scroll to the present position fires no event and would load
  // nothing.
  const scrollUpAgain = () => scroller.evaluate((page) => page.scrollTo(0, page.scrollTop ? 0 : 1))
  await expect
    .poll(async () => {
      await scrollUpAgain()
      return othersMessages(await messagesOn(boss)).length
    })
    .toBe(12)
  expect((await messagesOn(boss))[0]).toBe('> 第一句')
  // The waiting message could not be sent during all the checks above; now it must still reach the
  // clerk.
  await boss.page.unroute('**/fn/sendChat')
  await expect.poll(() => messagesOn(clerk)).toContain('发不出')
})

test('a user has deleted a friend on another device: the friend’s next message still arrives in the open chat, and can be answered', async () => {
  await clerk.shown().getByLabel('消息', { exact: true }).fill('还没写完')
  // The record behind `theirs` is gone after this call. The next message creates another, whose id
  // is read at the end of the test, because later tests open the chat and set the boss's state by
  // it.
  await office.clerk.ask({ tbname: 'T_friend', M_action: 'ShanChu', matchObj: { _id: theirs } })
  await sendText(boss, '又是我')
  // The list must hold the new message alone: the old ones went with the deleted record, although
  // the page stayed open.
  await expect.poll(async () => othersMessages(await messagesOn(clerk))).toEqual(['又是我'])
  await clerk.tap('发送')
  await expect.poll(async () => othersMessages(await messagesOn(boss)).at(-1)).toBe('还没写完')
  ;[{ _id: theirs }] = (await office.clerk.find('T_friend', { nickname_fid: office.boss.user._id })) as [
    { _id: string },
  ]
})

test('enlarging the page to twice its size also enlarges the messages', async () => {
  await sendText(boss, '看得清吗')
  // The size of the window changes below, so this test does not touch the shared phones.
  const phone = await office.clerk.phone()
  await phone.open(addressOfChat(theirs))
  const letters = () =>
    phone
      .shown()
      .locator('.chat-bubble')
      .first()
      .evaluate((bubble) => parseFloat(getComputedStyle(bubble).fontSize))
  const before = await letters()
  // Enlarging a page to twice its size halves the width and height that it can use, measured in
  // its own pixels.
  await phone.page.setViewportSize({ width: 195, height: 422 })
  // One pixel of the page is now twice as large on the screen, hence the factor 2. Letters that go
  // from 16 to 14 pixels give 28 / 16 = 1.75 and pass; from 16 to 12 gives 1.5 and fails.
  await expect.poll(async () => (2 * (await letters())) / before).toBeGreaterThan(1.5)
})

test('messages of a blocked friend do not arrive', async () => {
  await setStateOfBoss(BLOCKED)
  await sendText(boss, '听得到吗')
  // The sender sees his message in the chat as usual, although it is not delivered.
  await expect.poll(async () => (await messagesOn(boss)).at(-1)).toBe('> 听得到吗')
  await setStateOfBoss(1)
  await sendText(boss, '现在呢')
  // The second message marks the moment to check: once it is there, the blocked one sent before it
  // would have arrived as well.
  await expect.poll(async () => (await messagesOn(clerk)).at(-1)).toBe('现在呢')
  expect(await messagesOn(clerk)).not.toContain('听得到吗')
})
