/*
 * Three users in a ring send texts, photos and voice messages to the next one while their phones
 * keep losing the network. What has arrived is read from the partner's records on the server, not
 * from a screen. The second test builds on the first: it signs the third user in again and counts
 * on from what his partner already has.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import type { Route } from 'playwright-core'
import { TEXT } from '#model/chat.ts'
import { nameOf } from '#model/files.ts'
import type { Phone } from './browser.ts'
import { addressOfChat, befriend, sendText, sendPictures, sendVoice, startRecording } from './chats.ts'
import { signInTo, useOffice, type Visitor } from './office.ts'
import { PATIENCE } from './patience.ts'

const DAYS = 7
const MOBILE = '13100000077'
const account = { username: MOBILE, password: 'six666' }

const office = useOffice({ signedIn: false })

interface Talker {
  phone: Phone
  sent: string[]
  /** The messages that his partner has received from him. */
  arrived: () => Promise<string[]>
}
let talkers: Talker[]

/**
 * The code exists only after it has been requested, so registration waits until the server can
 * tell it. Signing in comes last, as it needs the new account.
 */
async function newcomer(): Promise<Visitor> {
  const { server, boss } = office
  await boss.call('post_duanxin', { mobile: MOBILE })
  await vi.waitUntil(() => server.code(MOBILE))
  const params = { ...account, telphone: MOBILE, nickname: '小陆', code: server.code(MOBILE) }
  await boss.call('user-center', { action: 'register', params })
  return signInTo(server.address, account)
}

beforeAll(async () => {
  const people = [office.boss, office.clerk, await newcomer()]
  talkers = await Promise.all(
    people.map(async (who, at) => {
      // The remainder closes the ring: user 0 writes to 1, user 1 to 2, and user 2 to 0.
      const partner = people[(at + 1) % people.length]!
      // `ours` is the sender's record of the chat and is opened on his phone; `sid` is the
      // partner's record, in which `arrived` looks.
      const [ours, sid] = [await befriend(who, partner), await befriend(partner, who)]
      const phone = await who.phone()
      await phone.open(addressOfChat(ours))
      const arrived = async () => {
        const items = await partner.find('T_friendLog', { sid, isItMe: false })
        // Files are compared by name, because their content is an address. Sorting drops the
        // order, so the result tells what arrived and how often, not when.
        return items.map(({ content, contentType }) => (contentType === TEXT ? content : nameOf(content))).sort()
      }
      return { phone, sent: [], arrived }
    }),
  )
  return () => Promise.all(talkers.map(({ phone }) => phone.close()))
})

/** Only every third request reaches the server, and no answer reaches the phone. Returns a function that ends this. */
async function enterTunnel({ page }: Phone) {
  let count = 0
  const lose = async (route: Route) => {
    // Of requests 0 to 5 the server gets 2 and 5. Either call can fail when the page reloads in
    // the middle, which must not end the test.
    if (count++ % 3 === 2) await route.fetch().catch(() => {})
    await route.abort().catch(() => {})
  }
  const everything = /\/(fn|files)\//
  await page.route(everything, lose)
  // Takes the same expression and handler as `route`, so other handlers of the page stay.
  return () => page.unroute(everything, lose)
}

async function sendPhotos(phone: Phone, names: string[]) {
  const buffer = await phone.page.screenshot()
  await sendPictures(
    phone,
    names.map((name) => ({ name, mimeType: 'image/png', buffer })),
  )
  await phone.tap('打字')
}

test('texts, photos and voice messages all arrive although their senders pass a tunnel every day', async () => {
  const week = async ({ phone, sent }: Talker, at: number) => {
    for (let day = 1; day <= DAYS; day++) {
      await sendText(phone, `第${day}天`)
      const leave = await enterTunnel(phone)
      await sendVoice(phone)
      const photos = [`${day}早.png`, `${day}晚.png`]
      await sendPhotos(phone, photos)
      await sendText(phone, `${day}号隧道`)
      // Five entries a day make 35 in the week. They are noted before the possible reload, so
      // messages that were still unsent then are expected too. The reload comes when `day + at` is
      // odd: for user 0 on days 1, 3, 5 and 7, for user 1 on days 2, 4 and 6.
      sent.push(`第${day}天`, '语音.mp3', ...photos, `${day}号隧道`)
      // the app starts anew, as if the phone had closed it to save memory
      if ((day + at) % 2) await phone.page.reload()
      await leave()
    }
  }
  await Promise.all(talkers.map(week))
  for (const { sent, arrived } of talkers) await expect.poll(arrived, { timeout: 2 * PATIENCE }).toEqual(sent.sort())
})

test('a user records a voice message although his sign-in has ended: it is sent when he signs in again', async () => {
  // The third talker is the newcomer, whose partner is the boss.
  const { arrived } = talkers[2]!
  const before = (await arrived()).length
  const again = await signInTo(office.server.address, account)
  const phone = await again.phone()
  const friend = await again.first('T_friend', { nickname_fid: office.boss.user._id })
  await phone.open(addressOfChat(friend!._id))
  await phone.shown().locator('.chat-input').waitFor()
  // Ends the session by a direct call, so the open page learns of it only from a later answer of
  // the server.
  await again.call('user-center', { action: 'logout' })
  await startRecording(phone)
  await phone.page.mouse.up()
  await expect.poll(phone.route).toContain('login')
  // The recording is not with the partner yet, so the one message more that is expected after
  // signing in is this recording.
  expect(await arrived()).toHaveLength(before)
  await phone.signIn(account)
  await expect.poll(async () => (await arrived()).length).toBe(before + 1)
})
