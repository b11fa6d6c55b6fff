/** Sends messages: those to one friend one after the other, in the order written, until the back end has them. */
import { reactive } from 'vue'
import { now } from '#model/clock.ts'
import { plays, spokenAs, TEXT, type ContentType, type LogItem, type Outgoing, type Sent } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { on } from '#app/kit/bus.ts'
import type { CloudError } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { check } from '#app/common/check/index.ts'
import { da, type Unsent } from '#app/common/data/da.ts'
import { reasonOf } from '#app/common/request/failure.ts'
import { putInOrder } from './friends.ts'
import { isOwnChange, putStored } from './log.ts'
import { ask, hurry, isFinal, isLong, rest } from './patience.ts'
import { setStoFriendList } from './kept.ts'
import { addressOf, addUnsent, dropUnsent, keepUnsent, nextTo, takeOver, unsent, unsentTo } from './unsent.ts'

export interface Said {
  content: string
  contentType: ContentType
  contentDuration?: number
}

const arrivals = new Map<string, () => void>()

/** The message stands in the chat at once. Resolves when it has been sent, which may take as long as an outage. */
export function say(friend: Doc, said: Said): Promise<void> {
  // a file may have been on its way for so long that somebody else uses the phone by now
  if (!isOwn(friend)) return new Promise(() => {})
  const hasBeenSentId = `send${check.genID(10)}`
  const item: LogItem = {
    hasBeenSentId,
    ...said,
    images: da.userInfo.images ?? '',
    nickname_fid: da.uid,
    isItMe: true,
    createTime: now(),
    sendCol: true,
    ...(plays(said.contentType) && { anmitionPlay: false }),
  }
  addUnsent(friend, item)
  friend.log = [...(friend.log || []), item]
  putInOrder()
  return new Promise((resolve) => {
    arrivals.set(hasBeenSentId, resolve)
    void sendTo(addressOf(friend))
  })
}

/** Also one whom the user has deleted since: he hears then that nothing was sent. */
const isOwn = ({ uid = da.uid }: Doc) => [da.uid, `del_${da.uid}`].includes(uid)

const drafts = new Map<string, { content: string }>()

/** What was typed and not sent waits in the box, also for the next time. */
export function draftFor(friend: Doc) {
  // the next one to sign in on this phone may know the same people
  const key = `${da.uid} ${addressOf(friend)}`
  const draft = drafts.get(key) ?? reactive({ content: '' })
  drafts.set(key, draft)
  return draft
}

/** The next message can be written while this one is on its way. */
export function sendDraft(friend: Doc) {
  const draft = draftFor(friend)
  void say(friend, { content: draft.content, contentType: TEXT })
  draft.content = ''
}

/** Whoever taps a message that waits means all that wait with it; one that was refused gets another chance. */
export function sendAgain(friend: Doc, { hasBeenSentId }: LogItem) {
  for (const one of unsentTo(addressOf(friend))) {
    if (one.isRefused && one.item.hasBeenSentId !== hasBeenSentId) continue
    one.isRefused = false
    Object.assign(one.item, { sendCol: true, fault: '' })
    keepUnsent(one)
  }
  void sendTo(addressOf(friend))
}

/** What the app was sending when it ended, or when its user was signed out. */
export function sendUnsent() {
  takeOver()
  for (const receiver of new Set(unsent().map((one) => one.receiver))) void sendTo(receiver)
}
on('inSight', sendUnsent)

/** Each friend has a queue of his own: what one has to wait for must not keep the others waiting. */
async function sendTo(receiver: string) {
  const { friendNews } = da
  if (friendNews.writesTo.has(receiver)) return hurry()
  friendNews.writesTo.add(receiver)
  const isOurs = () => friendNews === da.friendNews
  let [failed, since] = [0, 0]
  for (let next; isOurs() && (next = nextTo(receiver));) {
    try {
      const sent = await ask<Sent>('sendChat', messageOf(next))
      if (isOurs()) arrived(next, sent)
      failed = since = 0
      hurry()
    } catch (error: any) {
      if (!isOurs()) break
      if (isFinal(error)) refused(next, error)
      else {
        const isSignedOut = error.status === 401
        since ||= now()
        if (isSignedOut || isLong(since)) tell(receiver, error)
        if (isSignedOut) break
        failed = await rest(failed + 1)
      }
    }
  }
  friendNews.writesTo.delete(receiver)
}

function messageOf({ receiver, item: { sendCol: _, fault: _fault, ...item } }: Unsent): Outgoing {
  const { platform, model } = da.sysInfo
  return { receiver, item, sendTerminal: platform, sendName: model }
}

function arrived({ receiver, item }: Unsent, { item: stored, at, follows }: Sent) {
  const { hasBeenSentId } = item
  dropUnsent(hasBeenSentId)
  isOwnChange({ up_time: at })
  Object.assign(item, stored, { sendCol: null, fault: '' })
  const friend = friendOf(receiver)
  if (friend) putStored(friend, item, follows)
  setStoFriendList()
  arrivals.get(hasBeenSentId)?.()
  arrivals.delete(hasBeenSentId)
}

const friendOf = (receiver: string) => (da.friendList || []).find((friend) => addressOf(friend) === receiver)

/** All that waits, waits for the same. */
function tell(receiver: string, error: CloudError) {
  for (const { item, isRefused } of unsentTo(receiver))
    if (!isRefused) Object.assign(item, { sendCol: null, fault: reasonOf(error) })
}

/** The message keeps its place, with the reason. A friend who is gone has taken the chat along: then it is told here. */
function refused(one: Unsent, error: CloudError) {
  const { item, receiver } = one
  const fault = reasonOf(error)
  if (da.friendNews.state === 'there' && !friendOf(receiver)) {
    dropUnsent(item.hasBeenSentId)
    const said = item.contentType === TEXT ? item.content : spokenAs(item)
    return void modal({ title: '消息没有发出', content: `${fault}\n${said}`, showCancel: false })
  }
  one.isRefused = true
  Object.assign(item, { sendCol: null, fault })
  keepUnsent(one)
  toast(`发送失败，${fault}`)
}
