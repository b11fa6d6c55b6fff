import { Server } from 'node:net'
import { finished, type Writable } from 'node:stream'
import type { FastifyInstance } from 'fastify'

const PATIENCE = 10_000

/**
 * Whoever is being answered when the server ends gets his answer, while others take who comes now. Left alone, the end
 * would cut off what is not yet on its way: half a script is a white page.
 */
export function answerToTheEnd(server: FastifyInstance) {
  const open = new Set<Writable>()
  server.addHook('onRequest', async (_request, { raw }) => {
    open.add(raw)
    finished(raw, () => open.delete(raw))
  })
  server.addHook('preClose', async () => {
    // the web server's own way would begin with the cutting off
    Server.prototype.close.call(server.server)
    for (const end = Date.now() + PATIENCE; open.size && Date.now() < end;)
      await new Promise((resolve) => setTimeout(resolve, 20))
    // at the moment at which nobody is being answered
    server.server.closeAllConnections()
  })
}
