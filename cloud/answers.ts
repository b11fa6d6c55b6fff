/** What one caller's requests may take of the time and memory that all share, until their answers have been read. */
import { finished } from 'node:stream'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { askedBy, Refusal, type Database } from './store/index.ts'
import { Turns } from './turns.ts'

const MB = 1024 * 1024

/** The caller has given up by then: a late answer would be taken for one that never came. */
export const LONGEST = 60_000
/** Whoever takes nothing of a waiting answer for so long reads it no more. */
const SILENCE = 30_000
export const LONGEST_REQUEST = 8 * MB
/** A request or an answer of this size is on its way at once. */
const SMALL = 64 * 1024

export class Answers {
  #working: Turns
  #underWay = new Turns({ each: 32 * MB, all: 256 * MB })
  #arriving = new Turns({ each: 32 * MB, all: 256 * MB })

  constructor({ lanes }: Database) {
    this.#working = new Turns({ each: Math.ceil(lanes / 4), all: 16 })
  }

  /** Lets a long request come in once there is room for it, which it takes until it is answered. */
  async admit({ ip, headers, raw }: FastifyRequest, reply: FastifyReply) {
    const isUntold = headers['transfer-encoding'] !== undefined
    const size = isUntold ? LONGEST_REQUEST : Number(headers['content-length'] ?? 0)
    if (size < SMALL) return
    const over = await this.#arriving.take(ip, size)
    if (reply.raw.destroyed) return over()
    finished(reply.raw, over)
    // whoever keeps the end back would keep the room, too
    const late = setTimeout(() => raw.destroy(), LONGEST)
    finished(raw, () => clearTimeout(late))
  }

  /** Works an answer out and sends it, each in its turn. */
  async give(who: string, reply: FastifyReply, work: () => Promise<unknown>): Promise<unknown> {
    const over = await this.#working.take(who)
    // who has gone in the meantime sends again what matters to him
    if (reply.raw.destroyed) return over()
    const working = askedBy(who, work)
    try {
      const text = JSON.stringify((await inTime(working)) ?? null)
      await this.#room(who, reply, Buffer.byteLength(text))
      return reply.type('application/json; charset=utf-8').send(text)
    } finally {
      // what its caller no longer waits for goes on working all the same
      void working.catch(() => {}).then(over)
    }
  }

  async #room(who: string, { raw }: FastifyReply, size: number) {
    if (size < SMALL) return
    const arrived = await this.#underWay.take(who, size)
    if (raw.destroyed) return arrived()
    finished(raw, arrived)
    raw.setTimeout(SILENCE, () => raw.destroy())
  }
}

async function inTime<T>(work: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout
  const end = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Refusal('操作超时，请稍后再试', 504)), LONGEST)
  })
  return Promise.race([work, end]).finally(() => clearTimeout(timer))
}
