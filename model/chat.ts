/** What the app and the back end agree on about chats. */
import { FILES, nameOf } from './files.ts'
import type { Doc } from './request.ts'

export const TEXT = 1
export const VOICE = 2
export const PICTURE = 3
export const VIDEO = 4
export const FILE = 10

interface Kind {
  /** What a list says of such a message. */
  words: (content: string) => string
  /** The content is the address of one of our files, of those with these extensions; any other is a `FILE`. */
  extensions?: string[]
  plays?: boolean
}

/** A list shows how a long text begins. */
const AT_MOST = /^(.{50}).+$/su

/** The kinds of messages, by the number that a message keeps. `app/components/chat/bubbles/` has their looks. */
export const kinds = {
  [TEXT]: { words: (content) => content.replace(AT_MOST, '$1…') },
  [VOICE]: { words: () => '语音消息', extensions: ['mp3', 'MP3'], plays: true },
  [PICTURE]: { words: () => '图片消息', extensions: ['jpg', 'png', 'jpeg', 'JPG', 'PNG', 'JPEG'] },
  [VIDEO]: { words: nameOf, extensions: ['mp4', 'MP4'] },
  [FILE]: { words: nameOf, extensions: [] },
} satisfies Record<number, Kind>

export type ContentType = keyof typeof kinds

/** By the type that a phone has sent, which may be anything. */
const known = new Map<unknown, Kind>(Object.entries(kinds).map(([type, kind]) => [Number(type), kind]))

export const kindOfFile = (extension: string): ContentType =>
  ([...known].find(([, { extensions }]) => extensions?.includes(extension))?.[0] as ContentType) ?? FILE

/** Animated pictures are sent as files, and shown like other pictures. */
export const shownAs = ({ contentType, content }: LogItem): ContentType =>
  contentType === FILE && /\.gif$/i.test(content) ? PICTURE : contentType

/** A message in a list. */
export const spokenAs = (item: LogItem) =>
  (item.fault ? '未发送：' : '') + (known.get(shownAs(item))?.words(String(item.content ?? '')) ?? '')

export const plays = (contentType: ContentType) => Boolean(known.get(contentType)?.plays)

/**
 * Pictures and recordings are files on this server: the owner of another server would hear who looks at them, and when.
 */
export const isMessage = (contentType: unknown, content: string): contentType is ContentType => {
  const kind = known.get(contentType)
  return Boolean(kind && (!kind.extensions || content.startsWith(FILES)))
}

/** From this follow state on a friend is blocked. */
export const BLOCKED = 4

/** Characters: the receiver's phone loads a text unasked. */
export const LONGEST_TEXT = 20_000

export const isBlocked = (friend?: Doc) => Number(friend?.state) >= BLOCKED

/** One message, as it stands in the log of a friend's record. */
export interface LogItem {
  /** The record of an item that is stored. */
  _id?: string
  /** An own message's id begins with "send"; a received one has that of its record. */
  hasBeenSentId: string
  content: string
  /** The speaker's picture and id. */
  images: string
  nickname_fid: string
  isItMe: boolean
  createTime: number
  contentType: ContentType
  /** Seconds of a voice message. */
  contentDuration?: number | string
  /** While its recording plays. */
  anmitionPlay?: boolean
  sendUsid?: string
  /** Holds something while the message is on its way. */
  sendCol?: unknown
  /** Why it could not be sent so far, for people. */
  fault?: string
  /** Its place in the log. */
  register_date?: number
}

export interface Outgoing {
  /** The friend's user id, or the id of an organisation. */
  receiver: string
  item: LogItem
  /** What the phone says of itself. */
  sendTerminal: string
  sendName: string
}

export interface Sent {
  /** The item as it is stored, also when it had been stored before. */
  item: LogItem
  /** When the chats changed by it. */
  at: number
  /** When what stands before it in the sender's log was stored; nothing where the item had been stored before. */
  follows?: number
}

/** What has come since a device last asked. */
export interface Received {
  /** The friends that have changed, with their newest messages. A removed one no longer has the user's `uid`. */
  friends: Doc[]
  /** Too much has changed to be told one by one. */
  isTooMuch: boolean
  /** To be asked from next time. */
  at: number
  /** How many messages were taken just now. */
  count: number
  isMore: boolean
}
