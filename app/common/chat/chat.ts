/** Puts what the user writes, photographs or says into the chat, and has it sent. */
import { reactive } from 'vue'
import { now } from '#model/clock.ts'
import { TEXT, VOICE, type ContentType, type LogItem } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { on } from '#app/kit/bus.ts'
import { check } from '#app/common/check/index.ts'
import { da, type Unsent } from '#app/common/data/da.ts'
import { describeFile, shrinkAndShow, type FileDescription } from './files.ts'
import { sortFriends } from './friends.ts'
import { sendTo, untilSent } from './queue.ts'
import { addFromOtherWindows, addUnsent, receiverOf, storeChange, unsent, unsentTo } from './unsent.ts'

export interface NewMessage {
  content?: string
  contentType?: ContentType
  file?: File
  contentDuration?: number
}

/** Shows the message in the chat at once. The promise ends when the server has the message, maybe days later. */
export function say(friend: Doc, newMessage: NewMessage): Promise<void> {
  const message = addToChat(friend, newMessage)
  // the user has signed out: his page must not go on to say that the message was sent
  if (!message) return new Promise(() => {})
  void sendTo(message.receiver)
  return untilSent(message)
}

/** Adds a recording that was cut short, for example by a phone call. The user can tap it in the chat to send it. */
export const addWithoutSending = (friend: Doc, newMessage: NewMessage, fault: string) =>
  addToChat(friend, newMessage, { sendCol: null, fault })?.item

function addToChat(
  friend: Doc,
  { file, ...newMessage }: NewMessage,
  state: Partial<LogItem> = { sendCol: true },
): Unsent | undefined {
  // another user may have signed in while the phone's photo chooser was open
  if (!isUsersFriend(friend)) return undefined
  const { contentType = newMessage.contentType ?? TEXT, ...ofFile }: FileDescription = file ? describeFile(file) : {}
  const item: LogItem = {
    hasBeenSentId: `send${check.genID(10)}`,
    content: '',
    ...newMessage,
    contentType,
    images: da.userInfo.images ?? '',
    nickname_fid: da.uid,
    isItMe: true,
    createTime: now(),
    ...state,
    ...(contentType === VOICE && { anmitionPlay: false }),
  }
  const one = addUnsent(friend, item, { ...ofFile, ...(state.fault && { isRefused: true }) })
  friend.log = [...(friend.log || []), item]
  sortFriends()
  if (file) void shrinkAndShow(one!, file)
  return one
}

/** True also for a friend whom the user has just deleted: the server refuses the message, and the user reads why. */
const isUsersFriend = ({ uid: owner = da.uid }: Doc) => [da.uid, `del_${da.uid}`].includes(owner)

const drafts = new Map<string, { content: string }>()

/** A text that the user has typed and not sent stays in the box when he leaves the chat. */
export function draftFor(friend: Doc) {
  // the phone's next user may have the same friends
  const key = `${da.uid} ${receiverOf(friend)}`
  const draft = drafts.get(key) ?? reactive({ content: '' })
  drafts.set(key, draft)
  return draft
}

export function sendDraft(friend: Doc) {
  const draft = draftFor(friend)
  void say(friend, { content: draft.content })
  draft.content = ''
}

/** Sends the message that the user has tapped, and all others that wait for this friend and were not refused. */
export function sendAgain(friend: Doc, { hasBeenSentId }: LogItem) {
  for (const one of unsentTo(receiverOf(friend))) {
    if (one.isRefused && one.item.hasBeenSentId !== hasBeenSentId) continue
    one.isRefused = false
    Object.assign(one.item, { sendCol: true, fault: '' })
    storeChange(one)
  }
  void sendTo(receiverOf(friend))
}

/** Sends the messages that still wait on the phone, for example those that the user wrote without a network. */
export function sendUnsent() {
  addFromOtherWindows()
  // so that the chat shows the photos also without a network
  for (const one of unsent()) if (one.file) void shrinkAndShow(one)
  for (const receiver of new Set(unsent().map((one) => one.receiver))) void sendTo(receiver)
}
on('appInFront', sendUnsent)
