/**
 * The message socket. It carries no messages, only short notices that one has come; people fetch it themselves, with
 * their own rights. Who connects shows a ticket; what he says of himself besides names his device.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import { decoded } from '#model/decoded.ts'
import { SOCKET } from '#model/socket.ts'
import { NEWS } from '#cloud/account/callers.ts'
import { isOpen, sessionOf } from '#cloud/account/session.ts'
import type { Room } from '#cloud/call.ts'
import { logError } from '#cloud/log.ts'
import { Turns } from '#cloud/limits/turns.ts'
import { answer } from './frames.ts'
import { Lines } from './lines.ts'

/** A frame names a receiver and an id; news between server processes has to stay short, too. */
const LONGEST = 1000
const HEARTBEAT = 30_000
const PORT = 1000
/** So long each word keeps its speaker's next one waiting, in milliseconds … */
const BREATH = 20
/** … and so many bytes wait for a device that takes none. */
const BACKLOG = 1_000_000

const message: Room = async (server, { db, callers }) => {
  const lines = new Lines(db)
  const turns = new Turns({ each: 1, all: 200 })
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: LONGEST,
    // browsers want to hear what they proposed
    handleProtocols: ([first = '']) => first,
  })

  async function connect(request: IncomingMessage, socket: Duplex, head: Buffer) {
    const url = new URL(request.url ?? '/', 'http://socket')
    const session = url.pathname === SOCKET && (await sessionOf(db, url.searchParams.get('ticket') ?? ''))
    if (!session) return void socket.end('HTTP/1.1 401 Unauthorized\r\nconnection: close\r\n\r\n')
    sockets.handleUpgrade(request, socket, head, (open) => {
      const send = (text: string) => (open.bufferedAmount > BACKLOG ? open.terminate() : open.send(text))
      const line = { ...session, ...deviceOf(open.protocol), send }
      const forget = lines.add(line, () => open.terminate())
      keepAlive(open)
      open.on('error', () => open.terminate())
      open.on('close', forget)
      open.on('message', async (data) => {
        // who says more than can be heard is hung up on
        const over = await turns.take(line.hash).catch(() => open.terminate())
        if (!over) return
        if (open.readyState !== open.OPEN) return over()
        await answer({ db, callers, lines, line }, String(data)).catch((error) => logError('socket', error))
        setTimeout(over, BREATH)
      })
      const port = request.socket.remotePort ?? 0
      if (port > PORT) open.send(String(port))
    })
  }

  server.server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => socket.destroy())
    connect(request, socket, head).catch(() => socket.destroy())
  })
  const deafen = [
    await lines.listen(),
    // a session that was ended takes its lines with it
    await db.listen(NEWS, (uid) => void lines.check(uid, (line) => isOpen(db, line)).catch(() => {})),
  ]
  server.addHook('preClose', async () => {
    for (const open of sockets.clients) open.terminate()
    for (const stop of deafen) await stop()
  })
}

export default message

/** "user|device|platform|", written so that it fits into a header. */
function deviceOf(protocol: string) {
  const [, terminal = '', platform = ''] = protocol.split('|').map(decoded)
  return { terminal, platform }
}

/** Proxies cut a line on which nothing moves, and a phone that is gone does not say so. */
function keepAlive(open: WebSocket) {
  let isThere = true
  open.on('pong', () => (isThere = true))
  const beat = setInterval(() => {
    if (!isThere) return open.terminate()
    isThere = false
    open.ping()
  }, HEARTBEAT)
  open.on('close', () => clearInterval(beat))
}
