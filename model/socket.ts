/** The texts on the message socket. Phones send only PING and print jobs: chat messages go by requests. */

export const SOCKET = '/socket'

/** A phone sends this to see whether the connection still works. The server sends it back. */
export const PING = '1'

/** The server greets a phone with a number above 1000: the port of the connection. An icon in the app then blinks. */
export const BELOW_PORTS = 1000

/** Stands between the address and the payload. The payload may contain it, too. */
export const BEHIND_ADDRESS = '€'

/** Tells the sender of a message that it has reached one of the devices of the receiver. */
export const MESSAGE_ARRIVED = 'sendMsgCallBack'

export interface Receiver {
  uid: string
  /** Empty: all devices of the user. */
  terminal: string
  platform: string
  /** "print": a job for the printing program on a company's PC. The server ignores all other kinds. */
  kind: string
}

export const writeReceiver = ({ uid, terminal, platform, kind }: Receiver) => [uid, terminal, platform, kind].join('|')

export function readFrame(text: string): { receiver: Receiver; payload: string } | undefined {
  const end = text.indexOf(BEHIND_ADDRESS)
  if (end < 0) return undefined
  const [uid = '', terminal = '', platform = '', kind = ''] = text.slice(0, end).split('|')
  return { receiver: { uid, terminal, platform, kind }, payload: text.slice(end + 1) }
}

/** The kind of notice that tells the other devices of a user that his chats have changed. Its payload is the time. */
export const CHATS = 'chats'

/** The kind of notice that tells a user's devices which message or friend he has deleted. Its payload is the id. */
export const GONE = 'gone'

/** From the server to a device. `uid` is the sender. */
export const writeNotice = (uid: string, kind: string, payload: string) => `${uid}|${kind}${BEHIND_ADDRESS}${payload}`
