/** Stores a chat message, and tells the receiver's devices that it waits for them. */
import type { Sent } from '#model/chat.ts'
import type { Call } from '#cloud/call.ts'
import { checkedMessage, storeMessage } from '#cloud/chat/send.ts'
import { noticeOfChange } from '#cloud/chat/changes.ts'
import { noticeOfMessage } from '#cloud/message/frames.ts'
import { limitedWrite } from '#cloud/limits/daily-writes.ts'
import { sendNotices } from '#cloud/message/connections.ts'
import { Refusal } from '#cloud/store/index.ts'

export default async function sendChat(call: Call): Promise<Sent> {
  const { db, me, body } = call
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const message = checkedMessage(me.uid, body)
  const sent = await limitedWrite(call, 'add', (tx) => storeMessage(tx, me.uid, message))
  // Connected devices fetch messages only after a notice. If it can't be sent, the call fails, and the app tries again.
  const notice = noticeOfMessage(me.uid, message.receiver, message.item.hasBeenSentId)
  await sendNotices(db, notice, noticeOfChange(me.uid, sent.at))
  return sent
}
