/** By this web socket the server tells a user's devices that there is a new message, or something to print. */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import { decoded } from '#model/decoded.ts'
import { BELOW_PORTS, SOCKET } from '#model/socket.ts'
import { RIGHTS_CHANGED } from '#cloud/account/callers.ts'
import { isSignedIn, sessionOfTicket } from '#cloud/account/session.ts'
import type { ServerPart } from '#cloud/call.ts'
import { logError } from '#cloud/log.ts'
import { Turns } from '#cloud/limits/turns.ts'
import { Connections } from './connections.ts'
import { handleFrame } from './frames.ts'

/** Bytes: enough for a receiver and an id. PostgreSQL's `notify` passes them on, and would refuse a long text. */
const LONGEST_FRAME = 1000
const HEARTBEAT = 30_000
/** Milliseconds that the server waits after a text from a device before it reads the next one. */
const PAUSE = 20
/** Bytes that may wait for a device that reads nothing. When there are more, the server cuts it off. */
const BACKLOG = 1_000_000

const message: ServerPart = async (server, { db, callers }) => {
  const connections = new Connections(db)
  const turns = new Turns({ each: 1, all: 200 })
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: LONGEST_FRAME,
    // browsers hang up unless the server takes the protocol that they propose
    handleProtocols: ([first = '']) => first,
  })

  async function connect(request: IncomingMessage, socket: Duplex, head: Buffer) {
    const url = new URL(request.url ?? '/', 'http://socket')
    const session = url.pathname === SOCKET && (await sessionOfTicket(db, url.searchParams.get('ticket') ?? ''))
    if (!session) return void socket.end('HTTP/1.1 401 Unauthorized\r\nconnection: close\r\n\r\n')
    sockets.handleUpgrade(request, socket, head, (webSocket) => {
      const send = (text: string) => (webSocket.bufferedAmount > BACKLOG ? webSocket.terminate() : webSocket.send(text))
      const connection = { ...session, ...deviceOf(webSocket.protocol), send }
      const forget = connections.add(connection, () => webSocket.terminate())
      keepAlive(webSocket)
      webSocket.on('error', () => webSocket.terminate())
      webSocket.on('close', forget)
      webSocket.on('message', async (data) => {
        // texts that come too fast wait; a device with too many of them is cut off
        const endTurn = await turns.take(connection.hash).catch(() => webSocket.terminate())
        if (!endTurn) return
        if (webSocket.readyState !== webSocket.OPEN) return endTurn()
        await handleFrame({ db, callers, connection }, String(data)).catch((error) => logError('socket', error))
        setTimeout(endTurn, PAUSE)
      })
      // greets the phone with the port of its connection: an icon in the app's bar then blinks
      const port = request.socket.remotePort ?? 0
      if (port > BELOW_PORTS) webSocket.send(String(port))
    })
  }

  server.server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => socket.destroy())
    connect(request, socket, head).catch(() => socket.destroy())
  })
  const endSignedOut = (uid: string) => connections.endUnless(uid, (one) => isSignedIn(db, one))
  const listeners = [
    await connections.listen(),
    await db.listen(RIGHTS_CHANGED, (uid) => void endSignedOut(uid).catch(() => {})),
  ]
  server.addHook('preClose', async () => {
    for (const webSocket of sockets.clients) webSocket.terminate()
    for (const stop of listeners) await stop()
  })
}

export default message

/** Reads "user|device|platform|", each part encoded as in an address. The ticket says who the user is. */
function deviceOf(protocol: string) {
  const [, terminal = '', platform = ''] = protocol.split('|').map(decoded)
  return { terminal, platform }
}

/** Pings the device: proxies cut silent connections, and a phone that has lost its network does not say goodbye. */
function keepAlive(webSocket: WebSocket) {
  let isAlive = true
  webSocket.on('pong', () => (isAlive = true))
  const beat = setInterval(() => {
    if (!isAlive) return webSocket.terminate()
    isAlive = false
    webSocket.ping()
  }, HEARTBEAT)
  webSocket.on('close', () => clearInterval(beat))
}
