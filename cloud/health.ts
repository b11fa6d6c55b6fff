/** Tells a monitoring program if the database answers and the disk has room. A full disk is also logged. */
import type { FastifyInstance } from 'fastify'
import { refuseOnFullDisk } from './limits/daily-writes.ts'
import { log } from './log.ts'
import type { Settings } from './settings.ts'
import { Refusal, sql, type Database } from './store/index.ts'

export const HEALTH = '/health'
const TIMEOUT = 5000
const MINUTE = 60_000

export function serveHealth(server: FastifyInstance, db: Database, settings: Pick<Settings, 'dataDir' | 'freeSpace'>) {
  let question: Promise<boolean> | undefined
  const ask = () =>
    db
      .query(sql`select 1`)
      .then(
        () => true,
        () => false,
      )
      .finally(() => (question = undefined))
  const disk = watchDisk(settings)
  server.addHook('onClose', async () => disk.leave())
  server.get(HEALTH, async (_request, reply) => {
    let timer: NodeJS.Timeout
    const timeout = new Promise<boolean>((resolve) => (timer = setTimeout(() => resolve(false), TIMEOUT)))
    const isAnswering = await Promise.race([(question ??= ask()), timeout]).finally(() => clearTimeout(timer))
    // a full disk is no failure: people can still read and delete
    return reply.code(isAnswering ? 200 : 503).send({ database: isAnswering, room: disk.checkRoom() })
  })
}

function watchDisk(settings: Pick<Settings, 'dataDir' | 'freeSpace'>) {
  let hadRoom = true
  function checkRoom() {
    const hasRoom = hasFreeSpace(settings)
    if (hasRoom !== hadRoom)
      log(
        hasRoom
          ? `There is room again on the disk with ${settings.dataDir}.`
          : `Less than ${settings.freeSpace} MB (FREE_SPACE) are free on the disk with ${settings.dataDir}: nothing new is taken.`,
      )
    return (hadRoom = hasRoom)
  }
  checkRoom()
  const timer = setInterval(checkRoom, MINUTE).unref()
  return { checkRoom, leave: () => clearInterval(timer) }
}

function hasFreeSpace(settings: Pick<Settings, 'dataDir' | 'freeSpace'>) {
  try {
    refuseOnFullDisk(settings)
    return true
  } catch (error) {
    // where the folder is missing, the free space is unknown, and the disk doesn't count as full
    return !(error instanceof Refusal)
  }
}
