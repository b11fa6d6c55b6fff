/** A connection on which the server, too, can speak first. */
import { later } from './life.ts'
import { onServer } from './server.ts'

/** After so many milliseconds without an answer the app gives up connecting; a browser would wait for minutes. */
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

/** `address` may be a path on our own server. `protocol` tells it which device this is. Throws for a wrong address. */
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

/** The browser sends the protocol in a header, which allows few signs: the others in a device's name are encoded. */
const headerText = (text: string) =>
  encodeURIComponent(text)
    .replaceAll('%7C', '|')
    .replace(/[()]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
