/** One line to the server on which both sides speak when they want to. */
import { later } from './life.ts'
import { onServer } from './server.ts'

/** Browsers wait for minutes where nobody answers. */
const SILENCE = 15_000

export interface Reports {
  open: () => void
  error: () => void
  close: () => void
  message: (text: string) => void
}

export interface Socket {
  /** Rejects when the line is not open. */
  send: (text: string) => Promise<void>
  /** Nothing is reported of it any more. */
  close: () => void
}

/** A path leads to the app's own server. Throws when the browser will not even try. */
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
      if (socket.readyState !== WebSocket.OPEN) throw new Error('the line is not open')
      socket.send(text)
    },
    close() {
      socket.onopen = socket.onerror = socket.onclose = socket.onmessage = null
      socket.close()
    },
  }
}

/** Protocols travel in a header, which takes few signs: what else a device's name has is encoded. */
const headerText = (text: string) =>
  encodeURIComponent(text)
    .replaceAll('%7C', '|')
    .replace(/[()]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
