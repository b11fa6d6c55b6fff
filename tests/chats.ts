/** Friends in a chat: what they send, and what their phones show of it. */
import { chooseFiles } from './browser.ts'
import type { Files, Phone } from './browser.ts'
import { placeOf } from './hands.ts'
import type { Visitor } from './office.ts'

/** Adds a user to the friend list of `who`, but not the other way round. Returns the record's id. */
export const befriend = (who: Visitor, { user }: Visitor): Promise<string> =>
  who.store('T_friend', { nickname_fid: user._id, nickname: user.nickname, state: 1, log: [], tpye: '个人' })

export const addressOfChat = (_id: string) => `/pages/tabbar/tabbar-2/chat/chat?back=1&indexId=${_id}&str=x`

export async function sendText({ shown, tap }: Phone, text: string) {
  await shown().getByLabel('消息', { exact: true }).fill(text)
  await tap('发送')
}

/** Sends pictures from the phone. Afterwards the chat has the talk button in place of the text field. */
export async function sendPictures({ page, tap }: Phone, files: Files) {
  await tap('更多')
  await chooseFiles(page, () => tap('照片'), files)
}

export async function sendVoice(phone: Phone) {
  const { page, tap } = phone
  await startRecording(phone)
  await page.mouse.up()
  await tap('打字')
}

/** Begins a voice message: the finger stays on the button until the test lifts it. */
export async function startRecording({ page, shown, button, tap }: Phone) {
  if (await shown().getByRole('button', { name: '说话', exact: true }).isVisible()) await tap('说话')
  await page.mouse.move(...(await placeOf(button('按住 说话'))))
  await page.mouse.down()
  await page.getByText('松开 结束').waitFor()
}

/** The messages in the open chat that have been sent or received; own ones begin with "> ". */
export const messagesOn = ({ shown }: Phone) =>
  shown()
    .locator('.chat-line:not(:has(.chat-sending, .chat-again))')
    .evaluateAll((lines) =>
      lines.map((one) => (one.classList.contains('is-mine') ? '> ' : '') + one.textContent.trim()),
    )

export const ownMessages = (lines: string[]) => lines.filter((line) => line.startsWith('> '))
export const othersMessages = (lines: string[]) => lines.filter((line) => !line.startsWith('> '))
