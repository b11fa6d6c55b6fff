/** A lasting connection, over which the server reports news, such as chat messages. */
import { later } from './life.ts'
import { onServer } from './server.ts'

/** A browser would go on trying to connect for minutes. */
const GIVE_UP_AFTER = 15_000

export interface Reports {
  open: () => void
  error: () => void
  close: () => void
  message: (text: string) => void
}

export interface Socket {
  send: (text: string) => Promise<void>
  close: () => void
}

/** `address` may be a path on our own server; a wrong one throws. `device` names user, phone and system. */
export function connect(address: string, device: string, reports: Reports): Socket {
  const url = new URL(onServer(address), location.href)
  url.protocol = url.protocol.replace(/^http/, 'ws')
  const socket = new WebSocket(url, [headerText(device)])
  socket.onopen = reports.open
  socket.onerror = reports.error
  socket.onclose = reports.close
  socket.onmessage = ({ data }) => reports.message(String(data))
  later(GIVE_UP_AFTER, () => socket.readyState === WebSocket.CONNECTING && socket.close())
  return {
    async send(text) {
      if (socket.readyState !== WebSocket.OPEN) throw new Error('the connection is not open')
      socket.send(text)
    },
    close() {
      socket.onopen = socket.onerror = socket.onclose = socket.onmessage = null
      socket.close()
    },
  }
}

/** `device` travels in the only header that an app may set here. It allows few signs: others are encoded. */
const headerText = (text: string) =>
  encodeURIComponent(text)
    .replaceAll('%7C', '|')
    .replace(/[()]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
