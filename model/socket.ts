/** The frames of the message socket: short texts, in both directions. */

export const SOCKET = '/socket'

/** Answered with itself. */
export const PING = '1'

/** Stands between a frame's address and the rest of it. */
export const BEHIND_ADDRESS = '€'

/** A message has reached one of its receiver's devices: the word, the message and the receiver. */
export const RECEIPT = 'sendMsgCallBack'

export interface Receiver {
  uid: string
  /** Empty for all of the user's devices. */
  terminal: string
  platform: string
  /** What the notice is about: "print" for a print order, nothing for a chat message. */
  kind: string
}

export const writeReceiver = ({ uid, terminal, platform, kind }: Receiver) => [uid, terminal, platform, kind].join('|')

/** The payload may have such a sign, too. */
export function readFrame(text: string): { receiver: Receiver; payload: string } | undefined {
  const end = text.indexOf(BEHIND_ADDRESS)
  if (end < 0) return undefined
  const [uid = '', terminal = '', platform = '', kind = ''] = text.slice(0, end).split('|')
  return { receiver: { uid, terminal, platform, kind }, payload: text.slice(end + 1) }
}

/** The kind of notice by which a user's own devices learn that his chats have changed; it says when. */
export const CHATS = 'chats'

/** The same of a message or a friend that was deleted; it says which. */
export const GONE = 'gone'

/** What a device hears: from whom, of what kind, and an id. */
export const writeNotice = (uid: string, kind: string, payload: string) => `${uid}|${kind}${BEHIND_ADDRESS}${payload}`
