/** Sends messages: those to one friend one after the other, in the order written, until the back end has them. */
import { now } from '#model/clock.ts'
import { spokenAs, TEXT, type Outgoing, type Sent } from '#model/chat.ts'
import { nameOf } from '#model/files.ts'
import type { CloudError } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { da, type Unsent } from '#app/common/data/da.ts'
import { reasonOf } from '#app/common/request/failure.ts'
import { uploadFile } from './files.ts'
import { setStoFriendList } from './kept.ts'
import { forget, isOwnChange, putStored } from './log.ts'
import { ask, hurry, isFinal, isLong, rest } from './patience.ts'
import { addressOf, dropUnsent, isKept, keepUnsent, unsentTo } from './unsent.ts'

/** What was written after a file waits for it so long, and then goes on before it. */
const HOLDS_UP = 10_000

const isReady = ({ file }: Unsent) => !file

/** Each friend has a queue of his own: what one has to wait for must not keep the others waiting. */
export async function sendTo(receiver: string) {
  const { writesTo, bringsTo, slowTo } = da.friendNews
  const nextReady = () => {
    const next = nextTo(receiver, slowTo.has(receiver) ? isReady : undefined)
    return next && isReady(next) ? next : undefined
  }
  await Promise.all([
    workOff(bringsTo, receiver, () => nextTo(receiver, (one) => !isReady(one)), bring),
    workOff(writesTo, receiver, nextReady, send),
  ])
}

/** The first message to the friend that `fits`. One that another window has sent comes back with the news. */
function nextTo(receiver: string, fits: (one: Unsent) => boolean = () => true): Unsent | undefined {
  const next = unsentTo(receiver).find((one) => !one.isRefused && fits(one))
  if (!next || isKept(next)) return next
  forget(friendOf(receiver) ?? {}, next.item.hasBeenSentId)
  return nextTo(receiver, fits)
}

const arrivals = new Map<string, () => void>()

/** Resolves when the message has been sent. */
export const arrivalOf = ({ item }: Unsent) =>
  new Promise<void>((resolve) => void arrivals.set(item.hasBeenSentId, resolve))

async function bring(one: Unsent) {
  const { receiver } = one
  const { slowTo } = da.friendNews
  const stop = later(HOLDS_UP, () => {
    slowTo.add(receiver)
    void sendTo(receiver)
  })
  await uploadFile(one).finally(() => {
    stop()
    slowTo.delete(receiver)
  })
  void sendTo(receiver)
}

async function send(one: Unsent) {
  const { friendNews } = da
  const sent = await ask<Sent>('sendChat', messageOf(one))
  if (friendNews === da.friendNews) arrived(one, sent)
}

/** One after the other, each until the back end has it or refuses it. */
async function workOff(
  busy: Set<string>,
  receiver: string,
  next: () => Unsent | undefined,
  work: (one: Unsent) => Promise<void>,
) {
  if (busy.has(receiver)) return hurry()
  busy.add(receiver)
  const { friendNews } = da
  const isOurs = () => friendNews === da.friendNews
  let [failed, since] = [0, 0]
  for (let one; isOurs() && (one = next());) {
    try {
      await work(one)
      failed = since = 0
      hurry()
    } catch (error: any) {
      if (!isOurs()) break
      if (isFinal(error)) {
        refused(one, error)
        void sendTo(receiver)
      } else {
        const isSignedOut = error.status === 401
        since ||= now()
        if (isSignedOut || isLong(since)) tell(receiver, error)
        if (isSignedOut) break
        failed = await rest(failed + 1)
      }
    }
  }
  busy.delete(receiver)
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
  const name = item.contentType === TEXT ? '' : nameOf(item.content)
  toast(`${name && `《${name}》`}发送失败，${fault}`)
}
