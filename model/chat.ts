/** What the app and the back end agree on about chats. */
import { FILES, nameOf } from './files.ts'
import type { Doc } from './request.ts'

export const TEXT = 1
export const VOICE = 2
export const PICTURE = 3
export const VIDEO = 4
export const FILE = 10

interface Kind {
  /** How the list of chats puts such a message in a few words. */
  words: (content: string) => string
  /** The message's content is the address of a file on this server; files with these endings are of this kind. */
  extensions?: string[]
  plays?: boolean
}

/** The list of chats shows the first 50 characters of a text. */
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

/** The same kinds, found by the type that a phone has sent: any value, known or not. */
const known = new Map<unknown, Kind>(Object.entries(kinds).map(([type, kind]) => [Number(type), kind]))

export const kindOfFile = (extension: string): ContentType =>
  ([...known].find(([, { extensions }]) => extensions?.includes(extension))?.[0] as ContentType) ?? FILE

/** Animated pictures are sent as files, and shown like other pictures. */
export const shownAs = ({ contentType, content }: LogItem): ContentType =>
  contentType === FILE && /\.gif$/i.test(content) ? PICTURE : contentType

/** What the list of chats says of a message; "未发送" stands before one that could not be sent. */
export const spokenAs = (item: LogItem) =>
  (item.fault ? '未发送：' : '') + (known.get(shownAs(item))?.words(String(item.content ?? '')) ?? '')

export const plays = (contentType: ContentType) => Boolean(known.get(contentType)?.plays)

/**
 * Whether the server takes the message. Pictures and recordings must lie on this server: the owner of another one would
 * learn who looks at them, and when.
 */
export const isMessage = (contentType: unknown, content: string): contentType is ContentType => {
  const kind = known.get(contentType)
  return Boolean(kind && (!kind.extensions || content.startsWith(FILES)))
}

/** From this follow state on a friend is blocked. */
export const BLOCKED = 4

/** Characters of a message: the receiver's phone loads it all, whether he wants to read it or not. */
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
  /** The user is listening to its recording. */
  anmitionPlay?: boolean
  sendUsid?: string
  /** True while the phone is sending the message. */
  sendCol?: unknown
  /** Why the phone could not send it so far, in words for the user. */
  fault?: string
  /** When the server stored it; the log is in this order. */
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
  /** The server's time of this change. By it the sender's phone knows the notice of its own change, and asks no news. */
  at: number
  /**
   * When the message before it was stored: by this the phone sees whether it lacks one in between. Missing where the item
   * had been stored already.
   */
  follows?: number
}

/** What has come since a device last asked. */
export interface Received {
  /** The friends that have changed, with their newest messages. A removed one no longer has the user's `uid`. */
  friends: Doc[]
  /** Too many friends have changed to be listed here: the device loads all of them anew. */
  isTooMuch: boolean
  /** The device asks for what has changed after this time when it asks next. */
  at: number
  /** How many waiting messages the server has just put into the user's chats; `isMore`: others still wait. */
  count: number
  isMore: boolean
}
