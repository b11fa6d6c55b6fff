/** Tells whoever watches over the server whether its database answers. However many ask, it is one question. */
import type { FastifyInstance } from 'fastify'
import { sql, type Database } from './store/index.ts'

export const HEALTH = '/health'
const PATIENCE = 5000

export function serveHealth(server: FastifyInstance, db: Database) {
  let asked: Promise<boolean> | undefined
  const ask = () =>
    db
      .query(sql`select 1`)
      .then(
        () => true,
        () => false,
      )
      .finally(() => (asked = undefined))
  server.get(HEALTH, async (_request, reply) => {
    let late: NodeJS.Timeout
    const patience = new Promise<boolean>((resolve) => (late = setTimeout(() => resolve(false), PATIENCE)))
    const answers = await Promise.race([(asked ??= ask()), patience]).finally(() => clearTimeout(late))
    return reply.code(answers ? 200 : 503).send({ database: answers })
  })
}
