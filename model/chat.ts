/** The kinds of chat messages, and how phones and server exchange them. */
import { FILES, nameOf } from './files.ts'
import type { Doc } from './request.ts'

export const TEXT = 1
export const VOICE = 2
export const PICTURE = 3
export const VIDEO = 4
export const FILE = 10

interface Kind {
  /** The text that the list of chats shows for such a message. */
  preview: (content: string) => string
  /** Endings of the files that are sent as this kind. All other files are sent as FILE. Texts have no endings. */
  extensions?: string[]
}

const FIRST_50 = /^(.{50}).+$/su

/** The kinds of messages, by the number that a message keeps. `app/components/chat/bubbles/` has their looks. */
export const kinds = {
  [TEXT]: { preview: (content) => content.replace(FIRST_50, '$1…') },
  [VOICE]: { preview: () => '语音消息', extensions: ['mp3', 'MP3'] },
  [PICTURE]: { preview: () => '图片消息', extensions: ['jpg', 'png', 'jpeg', 'JPG', 'PNG', 'JPEG'] },
  [VIDEO]: { preview: nameOf, extensions: ['mp4', 'MP4'] },
  [FILE]: { preview: nameOf, extensions: [] },
} satisfies Record<number, Kind>

export type ContentType = keyof typeof kinds

/** A Map, since a phone can send any value as a type, even "constructor". */
const kindsByNumber = new Map<unknown, Kind>(Object.entries(kinds).map(([type, kind]) => [Number(type), kind]))

export const kindOfFile = (extension: string): ContentType =>
  ([...kindsByNumber].find(([, { extensions }]) => extensions?.includes(extension))?.[0] as ContentType) ?? FILE

/** A gif is sent as a file, and shown like other pictures. */
export const shownAs = ({ contentType, content }: LogItem): ContentType =>
  contentType === FILE && /\.gif$/i.test(content) ? PICTURE : contentType

export const previewOf = (item: LogItem) =>
  (item.fault ? '未发送：' : '') + (kindsByNumber.get(shownAs(item))?.preview(String(item.content ?? '')) ?? '')

/** The files of messages must lie on this server: the owner of another server would learn who opens them. */
export const isMessage = (contentType: unknown, content: string): contentType is ContentType => {
  const kind = kindsByNumber.get(contentType)
  return Boolean(kind && (!kind.extensions || content.startsWith(FILES)))
}

/** In characters. Texts have a limit, since the receiver's phone loads them whole, whether he reads them or not. */
export const LONGEST_TEXT = 20_000

/** A friend's state is 0 if the user does not follow him, 1 to 3 if he does, and from 4 on the friend is blocked. */
export const BLOCKED = 4
export const isBlocked = (friend?: Doc) => Number(friend?.state) >= BLOCKED

/** A message in the log of a friend's record. */
export interface LogItem {
  _id?: string
  /** The id of a message that the user has sent begins with "send". A received message has the id of its record. */
  hasBeenSentId: string
  content: string
  /** The sender's picture, and his user id. */
  images: string
  nickname_fid: string
  isItMe: boolean
  createTime: number
  contentType: ContentType
  /** Seconds of a voice message. */
  contentDuration?: number | string
  /** True while the user listens to the recording. */
  anmitionPlay?: boolean
  sendUsid?: string
  /** True while the phone is sending the message. */
  sendCol?: unknown
  /** Why the phone could not send the message so far, in words for the user. */
  fault?: string
  /** When the server stored the message; the log is in this order. */
  register_date?: number
}

export interface Outgoing {
  /** The user id of the friend, or the id of an organisation that is a friend. */
  receiver: string
  item: LogItem
  sendTerminal: string
  sendName: string
}

export interface Sent {
  item: LogItem
  /** The time of this save. All devices of the user hear of it and load the message, except the phone that sent it. */
  at: number
  /** The time of the previous message, by which the phone notices a gap. Not set for a repeated request. */
  follows?: number
}

/** The messages and changes since a device last asked. */
export interface Received {
  /** The friends that have changed, with their newest messages. A removed friend no longer has the user's `uid`. */
  friends: Doc[]
  /** Too many friends have changed to be listed here: the device loads all of them anew. */
  isTooMuch: boolean
  /** With this time the device asks for the next changes. */
  at: number
  /** How many waiting messages the server has just put into the user's chats; `isMore`: others still wait. */
  count: number
  isMore: boolean
}
