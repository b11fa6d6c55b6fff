/** The frames of the message socket: short texts, in both directions. */

export const SOCKET = '/socket'

/** A phone asks with it whether the connection still works; the server answers with the same text. */
export const PING = '1'

/** Ends the address at the beginning of a frame; the payload comes after it. */
export const BEHIND_ADDRESS = '€'

/** Begins the frame that tells a sender that his message has reached one of the receiver's devices. */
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

/** The address ends at the first "€": the payload may have more of them. */
export function readFrame(text: string): { receiver: Receiver; payload: string } | undefined {
  const end = text.indexOf(BEHIND_ADDRESS)
  if (end < 0) return undefined
  const [uid = '', terminal = '', platform = '', kind = ''] = text.slice(0, end).split('|')
  return { receiver: { uid, terminal, platform, kind }, payload: text.slice(end + 1) }
}

/** The kind of notice by which a user's own devices learn that his chats have changed; its payload is the time. */
export const CHATS = 'chats'

/** The kind by which they learn that a message or a friend was deleted; its payload is the id. */
export const GONE = 'gone'

/** What the server sends to a device: from which user, the kind of notice, and its payload. */
export const writeNotice = (uid: string, kind: string, payload: string) => `${uid}|${kind}${BEHIND_ADDRESS}${payload}`
