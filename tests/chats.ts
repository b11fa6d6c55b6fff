/** Two who know each other, and what their phones show of what they say. */
import { chooseFiles } from './browser.ts'
import type { Files, Phone } from './browser.ts'
import { placeOf } from './hands.ts'
import type { Visitor } from './office.ts'

export const follow = (who: Visitor, { user }: Visitor): Promise<string> =>
  who.store('T_friend', { nickname_fid: user._id, nickname: user.nickname, state: 1, log: [], tpye: '个人' })

export const chat = (_id: string) => `/pages/tabbar/tabbar-2/chat/chat?back=1&indexId=${_id}&str=x`

export async function say({ shown, tap }: Phone, text: string) {
  await shown().getByLabel('消息', { exact: true }).fill(text)
  await tap('发送')
}

/** Sends pictures that are on the phone; the drawer for more stays open. */
export async function sendPictures({ page, tap }: Phone, files: Files) {
  await tap('更多')
  await chooseFiles(page, () => tap('照片'), files)
}

/** Holds the button for a moment; who has spoken begins to type again. */
export async function speak(phone: Phone) {
  const { page, tap } = phone
  await beginToSpeak(phone)
  await page.mouse.up()
  await tap('打字')
}

/** The finger stays where it is. */
export async function beginToSpeak({ page, shown, button, tap }: Phone) {
  if (await shown().getByRole('button', { name: '说话', exact: true }).isVisible()) await tap('说话')
  await page.mouse.move(...(await placeOf(button('按住 说话'))))
  await page.mouse.down()
  await page.getByText('松开 结束').waitFor()
}

/** What a phone shows, without what is still on its way; own messages are marked. */
export const said = ({ shown }: Phone) =>
  shown()
    .locator('.chat-line:not(:has(.chat-sending, .chat-again))')
    .evaluateAll((lines) =>
      lines.map((one) => (one.classList.contains('is-mine') ? '> ' : '') + one.textContent.trim()),
    )

export const own = (lines: string[]) => lines.filter((line) => line.startsWith('> '))
export const others = (lines: string[]) => lines.filter((line) => !line.startsWith('> '))
