/** A connection on which the server, too, can speak first. */
import { later } from './life.ts'
import { onServer } from './server.ts'

/** A browser would wait for minutes if the server does not answer. */
const SILENCE = 15_000

export interface Reports {
  open: () => void
  error: () => void
  close: () => void
  message: (text: string) => void
}

export interface Socket {
  /** Fails if the connection is not open. */
  send: (text: string) => Promise<void>
  /** After this nothing is reported. */
  close: () => void
}

/** A path leads to our own server. `protocol` tells it the user's device. Throws if the browser refuses the address. */
export function connect(address: string, protocol: string, reports: Reports): Socket {
  const url = new URL(onServer(address), location.href)
  url.protocol = url.protocol.replace(/^http/, 'ws')
  const socket = new WebSocket(url, [headerText(protocol)])
  socket.onopen = reports.open
  socket.onerror = reports.error
  socket.onclose = reports.close
  socket.onmessage = ({ data }) => reports.message(String(data))
  later(SILENCE, () => socket.readyState === WebSocket.CONNECTING && socket.close())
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

/** The protocol is sent in a header, which takes few signs. All others that a device's name has are encoded. */
const headerText = (text: string) =>
  encodeURIComponent(text)
    .replaceAll('%7C', '|')
    .replace(/[()]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
