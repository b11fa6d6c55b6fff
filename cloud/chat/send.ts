/**
 * Stores a message both for its receiver and in its sender's log. A message that a phone sends again after a lost
 * answer is stored only once.
 */
import { isBlocked, isMessage, LONGEST_TEXT, TEXT, VOICE, type LogItem, type Outgoing, type Sent } from '#model/chat.ts'
import { ALL_COMPANIES, RECORD_KEY } from '#model/request.ts'
import { FRIENDS } from '#cloud/account/phone-numbers.ts'
import { isClosed } from '#cloud/account/record.ts'
import { find, findOne, insert, isWaiting, merge, Refusal, sql, type Database } from '#cloud/store/index.ts'
import { appendItems } from './items.ts'
import { lockChats } from './changes.ts'

export const LOG = 'T_friendLog'
export const MESSAGES = 'T_message'

export async function storeMessage(tx: Database, uid: string, { receiver, item, ...phone }: Outgoing): Promise<Sent> {
  const at = await lockChats(tx, uid)
  const [mine, theirs] = [
    { uid, nickname_fid: receiver },
    { uid: receiver, nickname_fid: uid },
  ]
  const friendRecords = await find(tx, FRIENDS, { $or: [mine, theirs] })
  const friend = friendRecords.find((one) => one.uid === uid)
  if (!friend) throw new Refusal('对方已不在好友列表中', 409)
  // a message from a blocked sender is marked as received at once, so that the receiver's phone never gets it
  const mayArrive = !isBlocked(friendRecords.find((one) => one.uid === receiver))
  const { hasBeenSentId, content, contentType, createTime } = item
  const contentDuration = contentType === TEXT ? '' : item.contentDuration
  const message = {
    sendUsid: uid,
    ...phone,
    sendTime: createTime,
    order: '',
    content,
    contentType,
    contentDuration,
    receiptUsid: receiver,
    receipTerminal: '',
    receipName: '',
    receipTime: mayArrive ? '' : at,
    register_date: at,
    up_time: '',
    uid,
    gid: '',
    [RECORD_KEY]: `${uid} ${hasBeenSentId}`,
  }
  if (!(await insert(tx, MESSAGES, [message])).added) {
    const stored = await findOne(tx, LOG, { sid: friend._id, hasBeenSentId })
    return { item: (stored as LogItem | undefined) ?? item, at }
  }
  if (await isClosed(tx, receiver)) throw new Refusal('对方账号已注销，消息无法送达', 409)
  if (mayArrive && (await hasTooManyUnread(tx, uid, receiver))) throw new Refusal('对方的未读消息过多，请稍后再试', 429)
  const [last] = await find(tx, LOG, { sid: friend._id }, { fields: ['register_date'], pageSize: 1 })
  const { ids } = await appendItems(tx, LOG, { uid, sid: friend._id }, at, [item])
  await merge(tx, FRIENDS, [{ _id: friend._id, up_time: at }])
  return { item: { ...item, _id: ids[0], register_date: at }, at, follows: Number(last?.register_date) || 0 }
}

export const waitingFor = (uid: string) => sql`
  from "T_message" where "receiptUsid" = ${uid}::text and ${isWaiting('receipTime')}
    and gid is distinct from ${ALL_COMPANIES}::text`

/** The server refuses a message if this many from the same sender are still waiting for the receiver. */
const MOST_WAITING = 1000

/** Looks only at the newest messages: a million from other people may be waiting, too, and take long to count. */
async function hasTooManyUnread(tx: Database, sender: string, receiver: string): Promise<boolean> {
  const [{ count }] = await tx.query<{ count: number }>(sql`
    select count(*) filter (where sender = ${sender}::text) as count
    from (select doc ->> 'sendUsid' as sender ${waitingFor(receiver)}
      order by register_date desc, _id desc limit ${2 * MOST_WAITING}::int) as newest`)
  return count > MOST_WAITING
}

const isText = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.length > 0 && value.length <= longest
const asText = (value: unknown) => (typeof value === 'string' ? value.slice(0, 200) : '')

export function checkedMessage(uid: string, { receiver, item, sendTerminal, sendName }: Record<string, any>): Outgoing {
  const { hasBeenSentId, content, images, nickname_fid, createTime, contentType, contentDuration } = item ?? {}
  // the user has signed in as somebody else in another window: this message must not go out under that name
  if (nickname_fid && nickname_fid !== uid) throw new Refusal('当前登录的是另一个账号', 401)
  if (!isText(receiver, 100) || !isText(hasBeenSentId, 50)) throw faultyMessage()
  if (typeof content !== 'string' || !content) throw faultyMessage()
  if (content.length > LONGEST_TEXT) throw new Refusal('内容过长', 413)
  if (!isMessage(contentType, content)) throw faultyMessage()
  return {
    receiver,
    sendTerminal: asText(sendTerminal),
    sendName: asText(sendName),
    item: {
      hasBeenSentId,
      content,
      images: asText(images),
      nickname_fid: uid,
      isItMe: true,
      createTime: Number(createTime) || 0,
      contentType,
      sendCol: null,
      ...(contentType === VOICE && {
        contentDuration: Math.floor(Number(contentDuration)) || 1,
        anmitionPlay: false,
      }),
    },
  }
}

const faultyMessage = () => new Refusal('消息内容有误', 400)
