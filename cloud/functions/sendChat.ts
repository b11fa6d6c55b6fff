/** Sends a chat message. */
import type { Sent } from '#model/chat.ts'
import type { Call } from '#cloud/call.ts'
import { outgoing, send } from '#cloud/chat/send.ts'
import { newsFor } from '#cloud/chat/turn.ts'
import { wordOf } from '#cloud/message/frames.ts'
import { tell } from '#cloud/message/lines.ts'
import { logError } from '#cloud/log.ts'
import { Refusal } from '#cloud/store/index.ts'

export default async function sendChat({ db, me, body }: Call): Promise<Sent> {
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const message = outgoing(me.uid, body)
  const sent = await db.transaction((tx) => send(tx, me.uid, message))
  // who has no line finds it when he next looks, and so does he when this word gets lost
  const word = wordOf(me.uid, message.receiver, message.item.hasBeenSentId)
  await tell(db, word, newsFor(me.uid, sent.at)).catch((error) => logError('notice', error))
  return sent
}
