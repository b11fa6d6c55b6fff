/** What the app and the back end agree on about chats. */
import type { Doc } from './request.ts'

export const TEXT = 1
export const VOICE = 2
export const PICTURE = 3
export const VIDEO = 4
export const FILE = 10

/** From this follow state on a friend is blocked. */
export const BLOCKED = 4

/** Characters; whoever gets a text loads it without having asked for it. */
export const LONGEST_TEXT = 20_000

export const isBlocked = (friend?: Doc) => Number(friend?.state) >= BLOCKED

/** One message, as it stands in the log of a friend's record. */
export interface LogItem {
  /** The record of an item that is stored. */
  _id?: string
  /** An own message's id begins with "send"; a received one has that of its record. */
  hasBeenSentId: string
  content: string
  /** The picture of who speaks, and his id. */
  images: string
  nickname_fid: string
  isItMe: boolean
  createTime: number
  contentType: number
  /** Seconds of a voice message. */
  contentDuration?: number | string
  /** While its recording plays. */
  anmitionPlay?: boolean
  sendUsid?: string
  /** Holds something while the message is on its way. */
  sendCol?: unknown
  /** Its place in the log. */
  register_date?: number
}

/** A page of text is no last word: a list shows how it begins. */
const AT_MOST = /^(.{50}).+$/su

const spoken: Record<number, (item: LogItem) => string> = {
  [TEXT]: ({ content }) => String(content ?? '').replace(AT_MOST, '$1…'),
  [VOICE]: () => '语音消息',
  [PICTURE]: () => '图片消息',
}

/** A message in a list. */
export const spokenAs = (item: LogItem) => spoken[item.contentType]?.(item) ?? ''

/** What the app sends: the item, and to whom. */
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
}

/** What has come since a device last asked. */
export interface Received {
  /** The friends that have changed, each with the newest of its log; those that were removed belong to nobody. */
  friends: Doc[]
  /** Too much has changed to be told one by one. */
  isTooMuch: boolean
  /** To be asked from next time. */
  at: number
  /** How many messages were taken just now. */
  count: number
  /** There are more to be taken. */
  isMore: boolean
}
