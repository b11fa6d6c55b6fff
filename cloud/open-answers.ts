import { Server, type Socket } from 'node:net'
import { finished, type Writable } from 'node:stream'
import type { FastifyInstance } from 'fastify'

/** Milliseconds for which a server that is shut down goes on sending. */
const PATIENCE = 10_000
/** Requests that one connection may send before it has read the answers; with more it is closed. */
const MOST_REQUESTS = 10

/** Before the server shuts down, it finishes its answers: a phone that gets only half a script shows an empty page. */
export function limitAndFinishAnswers(server: FastifyInstance) {
  const connections = new Map<Socket, Set<Writable>>()
  server.addHook('onRequest', async ({ raw: { socket } }, reply) => {
    const answers = connections.get(socket) ?? addConnection(socket)
    if (answers.size >= MOST_REQUESTS) socket.destroy()
    else {
      const previous = [...answers].at(-1)
      answers.add(reply.raw)
      finished(reply.raw, () => answers.delete(reply.raw))
      // a connection gets its answers in turn: an answer that is made too early would only take memory
      if (previous) await new Promise((resolve) => finished(previous, resolve))
    }
    if (socket.destroyed) return reply.hijack() // the web server must not answer here
  })

  function addConnection(socket: Socket) {
    const answers = new Set<Writable>()
    connections.set(socket, answers)
    socket.once('close', () => {
      connections.delete(socket)
      // Node.js emits `close` for the answer that is being sent, but not for those that wait behind it
      for (const answer of answers) answer.emit('close')
    })
    return answers
  }

  server.addHook('preClose', async () => {
    // takes no new connections; the `close` of the web server itself would also cut off answers on their way
    Server.prototype.close.call(server.server)
    const isAnswering = () => [...connections.values()].some(({ size }) => size)
    for (const end = Date.now() + PATIENCE; isAnswering() && Date.now() < end;)
      await new Promise((resolve) => setTimeout(resolve, 20))
    server.server.closeAllConnections()
  })
}
