/** What one caller's requests may take of the time and memory that all share, until their answers have been read. */
import { finished, Readable } from 'node:stream'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { MB } from '#model/files.ts'
import { onBehalfOf, NOTICED, Refusal, type Database } from '#cloud/store/index.ts'
import { networkOf, type Client } from './client.ts'
import { endSlowRequest } from './slow-requests.ts'
import { Turns } from './turns.ts'

/** The caller has given up by then: a late answer would be taken for one that never came. */
export const LONGEST = 60_000
/** Whoever takes nothing of a waiting answer for so long reads it no more … */
const SILENCE = 30_000
/** … and whoever reads fewer bytes in a millisecond keeps its room from others. */
const SLOWEST = 50
export const LONGEST_REQUEST = 8 * MB
/** A request or an answer of this size is on its way at once. */
const SMALL = 64 * 1024
/** Whoever finds no room within so many milliseconds hears so. */
const PATIENCE = 10_000

/** So many secrets are worked out at once. */
const SECRETS = 4
/** The next stranger comes after so many times as long as one has kept others waiting: people at work come first … */
const REST = 3
/** … but after no more milliseconds, also when the database was lost for a while: he may be a customer with a link. */
const LONGEST_REST = 10_000

/** Of a long request this much comes in this time, however weak the line. */
const LEAST = 5_000
const EVERY = 15_000

export class RequestLimits {
  #isServer: boolean
  /** What one caller has asked for and not yet got room for. */
  #asked: Turns
  #working: Turns
  /** Those who may be anybody share one caller's part … */
  #visitors: Turns
  /** … which keeps nobody from signing in. */
  #signingIn: Turns
  #underWay = new Turns({ each: 32 * MB, all: 256 * MB, patience: PATIENCE, crowd: 16 })
  #visitorsUnderWay = new Turns({ each: 16 * MB, all: 64 * MB, patience: PATIENCE, crowd: 4 })
  #arriving = new Turns({ each: 32 * MB, all: 256 * MB, patience: PATIENCE })

  constructor({ concurrency }: Database) {
    this.#isServer = concurrency > 1
    const each = Math.ceil(concurrency / 4)
    this.#asked = new Turns({ each, all: Infinity, patience: LONGEST })
    this.#working = new Turns({ each, all: 16 })
    this.#visitors = new Turns({ each, all: each })
    this.#signingIn = new Turns({ each, all: SECRETS })
  }

  /**
   * Lets a request come in. A long one comes from people who are signed in alone: others have nothing that long to say. Of
   * it what has arrived takes room, until it is answered.
   */
  admit(request: FastifyRequest, reply: FastifyReply, body: Readable, whoSends: WhoSends): Readable {
    const { headers, raw } = request
    const size = headers['transfer-encoding'] === undefined ? Number(headers['content-length'] ?? 0) : Infinity
    if (!size) return body
    endSlowRequest(raw, { every: EVERY, least: size > SMALL ? LEAST : 0, longest: LONGEST })
    const counted = () => this.#counted(body, reply, networkOf(request.ip), whoSends)
    return size > SMALL ? Readable.from(counted(), { objectMode: false }) : body
  }

  async *#counted(body: Readable, { raw }: FastifyReply, network: string, whoSends: WhoSends) {
    const taken: (() => void)[] = []
    let [size, isAnswered] = [0, false]
    const giveBack = () => taken.splice(0).forEach((over) => over())
    finished(raw, () => {
      isAnswered = true
      giveBack()
    })
    let isUnknown = false
    for await (const piece of body as AsyncIterable<Buffer>) {
      if (size <= SMALL && size + piece.length > SMALL) isUnknown = !(await whoSends()).uid
      size += piece.length
      // whoever is refused in the middle would not hear why
      if (isUnknown) continue
      if (size > SMALL) taken.push(await this.#arriving.take(network, piece.length))
      if (isAnswered) return giveBack()
      yield piece
    }
    if (isUnknown) throw new Refusal('请先登陆!!!', 401)
  }

  /** Works an answer out and sends it, each in its turn. */
  async answer(client: Client, reply: FastifyReply, work: Work): Promise<unknown> {
    const over = await this.#asked.take(client.who)
    try {
      const text = await this.#workOut(client, reply, (leave) => work(() => (leave(), over())))
      if (text === undefined) return
      await this.#room(client, reply, Buffer.byteLength(text))
      return reply.type('application/json; charset=utf-8').send(text)
    } finally {
      over()
    }
  }

  async #workOut({ who, isStranger, signsIn }: Client, { raw }: FastifyReply, work: Work) {
    const over = await (signsIn ? this.#signingIn : isStranger ? this.#visitors : this.#working).take(who)
    // who has gone in the meantime sends again what matters to him
    if (raw.destroyed) return over() as undefined
    const [begin, asking] = [performance.now(), { who, held: 0 }]
    const working = onBehalfOf(asking, () => work(over))
    const rest = () => {
      // in the embedded database he has mostly waited himself, or let others in between
      const held = this.#isServer ? performance.now() - begin : asking.held
      if (held < NOTICED) over()
      else setTimeout(over, Math.min(REST * held, LONGEST_REST)).unref()
    }
    // what its caller no longer waits for goes on working all the same
    void working.catch(() => {}).then(isStranger && !signsIn ? rest : over)
    return JSON.stringify((await inTime(working)) ?? null)
  }

  async #room({ who, isStranger }: Client, { raw }: FastifyReply, size: number) {
    if (size <= SMALL) return
    const arrived = await (isStranger ? this.#visitorsUnderWay : this.#underWay).take(who, size)
    if (raw.destroyed) return arrived()
    finished(raw, arrived)
    raw.setTimeout(SILENCE, () => raw.destroy())
    const late = setTimeout(() => raw.destroy(), LONGEST + size / SLOWEST)
    finished(raw, () => clearTimeout(late))
  }
}

type WhoSends = () => Promise<{ uid: string }>

/** Gets the way to let others in early, while it waits for somebody else's answer. */
type Work = (endTurn: () => void) => Promise<unknown>

async function inTime<T>(work: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout
  const end = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Refusal('操作超时，请稍后再试', 504)), LONGEST)
  })
  return Promise.race([work, end]).finally(() => clearTimeout(timer))
}
