/** Sends the messages that wait on the phone, to each friend in the order written. Texts overtake slow uploads. */
import { now } from '#model/clock.ts'
import { previewOf, TEXT, type Outgoing, type Sent } from '#model/chat.ts'
import { nameOf } from '#model/files.ts'
import type { CloudError } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { da, type Unsent } from '#app/common/data/da.ts'
import { reasonOf } from '#app/common/request/failure.ts'
import { uploadFile } from './files.ts'
import { setStoFriendList } from './friend-cache.ts'
import { dropItem, insertSent, noteOwnChange } from './log.ts'
import { askServer, isFinal, isLongOutage, retryNow, waitToRetry } from './retry.ts'
import { dropUnsent, isStored, receiverOf, storeChange, unsentTo } from './unsent.ts'

const LONG_UPLOAD = 10_000

const isUploaded = ({ file }: Unsent) => !file

/** Two workers for each friend: one uploads the files, the other sends the messages. */
export async function sendTo(receiver: string) {
  const { sendingTo, uploadingTo, slowlyTo } = da.friendNews
  // a text waits for the upload of the file before it, but not long
  const nextToSend = () => {
    if (slowlyTo.has(receiver)) return nextMessageTo(receiver, isUploaded)
    const next = nextMessageTo(receiver)
    return next && isUploaded(next) ? next : undefined
  }
  await Promise.all([
    workThrough(uploadingTo, receiver, () => nextMessageTo(receiver, (one) => !isUploaded(one)), uploadNext),
    workThrough(sendingTo, receiver, nextToSend, send),
  ])
}

/** Drops messages that are no longer stored on the phone: another window has sent or deleted them. */
function nextMessageTo(receiver: string, fits: (one: Unsent) => boolean = () => true): Unsent | undefined {
  const next = unsentTo(receiver).find((one) => !one.isRefused && fits(one))
  if (!next || isStored(next)) return next
  dropItem(friendOf(receiver) ?? {}, next.item.hasBeenSentId)
  return nextMessageTo(receiver, fits)
}

const resolveSent = new Map<string, () => void>()

export const untilSent = ({ item }: Unsent) =>
  new Promise<void>((resolve) => void resolveSent.set(item.hasBeenSentId, resolve))

async function uploadNext(one: Unsent) {
  const { receiver } = one
  const { slowlyTo } = da.friendNews
  const stop = later(LONG_UPLOAD, () => {
    slowlyTo.add(receiver)
    void sendTo(receiver)
  })
  await uploadFile(one).finally(() => {
    stop()
    slowlyTo.delete(receiver)
  })
  void sendTo(receiver)
}

async function send(one: Unsent) {
  const { friendNews } = da
  const sent = await askServer<Sent>('sendChat', messageOf(one))
  if (friendNews === da.friendNews) markSent(one, sent)
}

/** Repeats each message until the server takes or refuses it. `busy`: the friends for whom this is running already. */
async function workThrough(
  busy: Set<string>,
  receiver: string,
  next: () => Unsent | undefined,
  work: (one: Unsent) => Promise<void>,
) {
  if (busy.has(receiver)) return retryNow()
  busy.add(receiver)
  const { friendNews } = da
  const isSameUser = () => friendNews === da.friendNews
  let [failed, since] = [0, 0]
  for (let one; isSameUser() && (one = next());) {
    try {
      await work(one)
      failed = since = 0
      retryNow()
    } catch (error: any) {
      if (!isSameUser()) break
      if (isFinal(error)) {
        markRefused(one, error)
        void sendTo(receiver)
      } else {
        const isSignedOut = error.status === 401
        since ||= now()
        if (isSignedOut || isLongOutage(since)) showWhyTheyWait(receiver, error)
        if (isSignedOut) break
        failed = await waitToRetry(failed + 1)
      }
    }
  }
  busy.delete(receiver)
}

function messageOf({ receiver, item: { sendCol: _, fault: _fault, ...item } }: Unsent): Outgoing {
  const { platform, model } = da.sysInfo
  return { receiver, item, sendTerminal: platform, sendName: model }
}

function markSent({ receiver, item }: Unsent, { item: stored, at, follows }: Sent) {
  const { hasBeenSentId } = item
  dropUnsent(hasBeenSentId)
  noteOwnChange({ up_time: at })
  Object.assign(item, stored, { sendCol: null, fault: '' })
  const friend = friendOf(receiver)
  if (friend) insertSent(friend, item, follows)
  setStoFriendList()
  resolveSent.get(hasBeenSentId)?.()
  resolveSent.delete(hasBeenSentId)
}

const friendOf = (receiver: string) => (da.friendList || []).find((friend) => receiverOf(friend) === receiver)

function showWhyTheyWait(receiver: string, error: CloudError) {
  for (const { item, isRefused } of unsentTo(receiver))
    if (!isRefused) Object.assign(item, { sendCol: null, fault: reasonOf(error) })
}

/** Shows the reason at the message in the chat, or in a dialog if the user deleted the chat. */
function markRefused(one: Unsent, error: CloudError) {
  const { item, receiver } = one
  const fault = reasonOf(error)
  if (da.friendNews.state === 'there' && !friendOf(receiver)) {
    dropUnsent(item.hasBeenSentId)
    const text = item.contentType === TEXT ? item.content : previewOf(item)
    return void modal({ title: '消息没有发出', content: `${fault}\n${text}`, showCancel: false })
  }
  one.isRefused = true
  Object.assign(item, { sendCol: null, fault })
  storeChange(one)
  const name = item.contentType === TEXT ? '' : nameOf(item.content)
  toast(`${name && `《${name}》`}发送失败，${fault}`)
}
