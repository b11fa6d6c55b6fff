import { Server, type Socket } from 'node:net'
import { finished, type Writable } from 'node:stream'
import type { FastifyInstance } from 'fastify'

const PATIENCE = 10_000
/** So many requests wait on one line until what was asked before has been read; who sends more is hung up on. */
const MOST = 10

/**
 * Whoever is being answered when the server ends gets his answer, while others take who comes now. Left alone, the end
 * would cut off what is not yet on its way: half a script is a white page.
 */
export function finishOpenAnswers(server: FastifyInstance) {
  const lines = new Map<Socket, Set<Writable>>()
  server.addHook('onRequest', async ({ raw: { socket } }, reply) => {
    const open = lines.get(socket) ?? follow(socket)
    if (open.size >= MOST) socket.destroy()
    else {
      const before = [...open].at(-1)
      open.add(reply.raw)
      finished(reply.raw, () => open.delete(reply.raw))
      // an answer that nobody reads yet would keep its file open, or its memory
      if (before) await new Promise((resolve) => finished(before, resolve))
    }
    if (socket.destroyed) return reply.hijack()
  })

  function follow(socket: Socket) {
    const open = new Set<Writable>()
    lines.set(socket, open)
    socket.once('close', () => {
      lines.delete(socket)
      // those whose turn has not come would not hear of it
      for (const answer of open) answer.emit('close')
    })
    return open
  }

  server.addHook('preClose', async () => {
    // the web server's own way would begin with the cutting off
    Server.prototype.close.call(server.server)
    const isAnswering = () => [...lines.values()].some(({ size }) => size)
    for (const end = Date.now() + PATIENCE; isAnswering() && Date.now() < end;)
      await new Promise((resolve) => setTimeout(resolve, 20))
    // at the moment at which nobody is being answered
    server.server.closeAllConnections()
  })
}
