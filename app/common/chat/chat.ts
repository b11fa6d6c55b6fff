/** What the user says to a friend: words, photos, recordings. */
import { reactive } from 'vue'
import { now } from '#model/clock.ts'
import { plays, TEXT, type ContentType, type LogItem } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { on } from '#app/kit/bus.ts'
import { check } from '#app/common/check/index.ts'
import { da, type Unsent } from '#app/common/data/da.ts'
import { begun, prepare, type Begun } from './files.ts'
import { putInOrder } from './friends.ts'
import { arrivalOf, sendTo } from './queue.ts'
import { addressOf, addUnsent, keepUnsent, takeOver, unsent, unsentTo } from './unsent.ts'

/** Words, or something that lies on the phone: a photo, a recording, a video. */
export interface Said {
  content?: string
  contentType?: ContentType
  file?: File
  /** Seconds of a recording. */
  contentDuration?: number
}

/** The message stands in the chat at once. Resolves when it has been sent, which may take as long as an outage. */
export function say(friend: Doc, said: Said): Promise<void> {
  const one = put(friend, said)
  if (!one) return new Promise(() => {})
  void sendTo(one.receiver)
  return arrivalOf(one)
}

/** Stands in the chat as well, and is sent when the user says so. */
export const keepBack = (friend: Doc, said: Said, fault: string) => put(friend, said, { sendCol: null, fault })?.item

function put(friend: Doc, { file, ...said }: Said, state: Partial<LogItem> = { sendCol: true }): Unsent | undefined {
  // the phone's chooser may have been open for so long that somebody else uses the phone by now
  if (!isOwn(friend)) return undefined
  const { contentType = said.contentType ?? TEXT, ...brings }: Begun = file ? begun(file) : {}
  const item: LogItem = {
    hasBeenSentId: `send${check.genID(10)}`,
    content: '',
    ...said,
    contentType,
    images: da.userInfo.images ?? '',
    nickname_fid: da.uid,
    isItMe: true,
    createTime: now(),
    ...state,
    ...(plays(contentType) && { anmitionPlay: false }),
  }
  const one = addUnsent(friend, item, { ...brings, ...(state.fault && { isRefused: true }) })
  friend.log = [...(friend.log || []), item]
  putInOrder()
  if (file) void prepare(one!, file)
  return one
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
  void say(friend, { content: draft.content })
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
  // without a network they are seen, too
  for (const one of unsent()) if (one.file) void prepare(one)
  for (const receiver of new Set(unsent().map((one) => one.receiver))) void sendTo(receiver)
}
on('inSight', sendUnsent)
