/** Fetches the messages that wait for the user, and what has changed in his chats since his device last asked. */
import type { Received } from '#model/chat.ts'
import { FRIENDS, unmaskPhoneNumbers } from '#cloud/account/phone-numbers.ts'
import type { Call } from '#cloud/call.ts'
import { newsSince } from '#cloud/chat/news.ts'
import { hasWaitingMessages, deliverMessages } from '#cloud/chat/receive.ts'
import { notifyDevices } from '#cloud/chat/changes.ts'
import { logError } from '#cloud/log.ts'
import { Refusal } from '#cloud/store/index.ts'

export default async function receiveChat({ db, me, body }: Call): Promise<Received> {
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const delivered = (await hasWaitingMessages(db, me.uid))
    ? await db.transaction((tx) => deliverMessages(tx, me))
    : undefined
  if (delivered?.count) await notifyDevices(db, me.uid, delivered.at).catch((error) => logError('notice', error))
  const news = await newsSince(db, me.uid, Number(body.since) || 0)
  await unmaskPhoneNumbers(db, me, FRIENDS, news.friends)
  return { ...news, count: delivered?.count ?? 0, isMore: delivered?.isMore ?? false }
}
