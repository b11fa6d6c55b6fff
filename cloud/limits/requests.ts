/** Limits the time and memory that a caller's requests and their answers take. Pages and files don't count. */
import { finished, Readable } from 'node:stream'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { MB } from '#model/files.ts'
import { onBehalfOf, NOTICEABLE_WAIT, Refusal, type Database } from '#cloud/store/index.ts'
import { networkOf, type Client } from './client.ts'
import { endSlowRequest } from './slow-requests.ts'
import { Turns } from './turns.ts'

/** Milliseconds for an answer: the app waits no longer. */
export const LONGEST_WAIT = 60_000
/** When a phone reads nothing of a long answer for this time, the server breaks it off, since it takes memory. */
const LONGEST_SILENCE = 30_000
const LEAST_BYTES_READ_PER_MS = 50
export const LARGEST_REQUEST = 8 * MB
/** Bytes. Only longer requests and answers count towards the memory that all of them may take together. */
const SMALL = 64 * 1024
const LONGEST_WAIT_FOR_MEMORY = 10_000

/** Checking a password takes a processor for a while. */
const SIGN_INS_AT_ONCE = 4
const REQUESTS_OF_USERS_AT_ONCE = 16
/** After a stranger's request that took 2 seconds, the next stranger waits 6 seconds: people at work come first. */
const REST_FACTOR = 3
/** Milliseconds. The next stranger waits no longer than this: he may be a customer who opens a link. */
const LONGEST_REST = 10_000

/** A long request has to bring this many bytes in each 15 seconds: even the weakest network is faster. */
const LEAST_BYTES = 5_000
const SPAN_FOR_LEAST_BYTES = 15_000

type FindSender = () => Promise<{ uid: string }>

/** `endTurn` lets the caller's next request begin while this one still waits for the text message service. */
type Work = (endTurn: () => void) => Promise<unknown>

export class RequestLimits {
  #isDatabaseServer: boolean
  /** Each caller's requests without an answer. Those that wait for their turn count, too. */
  #unanswered: Turns
  /** Requests that the server works on: those of users, of strangers, and of people who sign in or register. */
  #ofUsers: Turns
  #ofStrangers: Turns
  #signIns: Turns
  #bytesToUsers = new Turns({ each: 32 * MB, all: 256 * MB, longestWait: LONGEST_WAIT_FOR_MEMORY, mostWaiting: 16 })
  #bytesToStrangers = new Turns({ each: 16 * MB, all: 64 * MB, longestWait: LONGEST_WAIT_FOR_MEMORY, mostWaiting: 4 })
  #bytesArriving = new Turns({ each: 32 * MB, all: 256 * MB, longestWait: LONGEST_WAIT_FOR_MEMORY })

  constructor({ concurrency }: Database) {
    this.#isDatabaseServer = concurrency > 1
    const each = Math.ceil(concurrency / 4)
    this.#unanswered = new Turns({ each, all: Infinity, longestWait: LONGEST_WAIT })
    this.#ofUsers = new Turns({ each, all: REQUESTS_OF_USERS_AT_ONCE })
    this.#ofStrangers = new Turns({ each, all: each })
    this.#signIns = new Turns({ each, all: SIGN_INS_AT_ONCE })
  }

  /** Receives a request. Only signed-in users may send long ones, which take memory until they are answered. */
  receive(request: FastifyRequest, reply: FastifyReply, body: Readable, findSender: FindSender): Readable {
    const { headers, raw } = request
    const size = headers['transfer-encoding'] === undefined ? Number(headers['content-length'] ?? 0) : Infinity
    if (!size) return body
    endSlowRequest(raw, { every: SPAN_FOR_LEAST_BYTES, least: size > SMALL ? LEAST_BYTES : 0, longest: LONGEST_WAIT })
    if (size <= SMALL) return body
    return Readable.from(this.#withinLimits(body, reply, networkOf(request.ip), findSender), { objectMode: false })
  }

  async *#withinLimits(body: Readable, { raw }: FastifyReply, network: string, findSender: FindSender) {
    const releases: (() => void)[] = []
    let [size, isAnswered] = [0, false]
    const giveBack = () => releases.splice(0).forEach((release) => release())
    finished(raw, () => {
      isAnswered = true
      giveBack()
    })
    let isSignedOut = false
    for await (const piece of body as AsyncIterable<Buffer>) {
      if (size <= SMALL && size + piece.length > SMALL) isSignedOut = !(await findSender()).uid
      size += piece.length
      // reads on without keeping anything: a phone reads the refusal only after it has sent everything
      if (isSignedOut) continue
      if (size > SMALL) releases.push(await this.#bytesArriving.take(network, piece.length))
      if (isAnswered) return giveBack()
      yield piece
    }
    if (isSignedOut) throw new Refusal('请先登陆!!!', 401)
  }

  async answer(client: Client, reply: FastifyReply, work: Work): Promise<unknown> {
    const endRequest = await this.#unanswered.take(client.who)
    try {
      const text = await this.#textOfAnswer(client, reply, (endTurn) =>
        work(() => {
          endTurn()
          endRequest()
        }),
      )
      if (text === undefined) return
      await this.#waitForMemory(client, reply, Buffer.byteLength(text))
      return reply.type('application/json; charset=utf-8').send(text)
    } finally {
      endRequest()
    }
  }

  async #textOfAnswer({ who, isStranger, signsIn }: Client, { raw }: FastifyReply, work: Work) {
    const endTurn = await (signsIn ? this.#signIns : isStranger ? this.#ofStrangers : this.#ofUsers).take(who)
    // The phone has hung up, so the server drops the request. The app sends important requests again.
    if (raw.destroyed) return void endTurn()
    const [begin, requester] = [performance.now(), { who, longestQuery: 0 }]
    const working = onBehalfOf(requester, () => work(endTurn))
    const endAfterRest = () => {
      // with the embedded database, the time since `begin` includes waiting for the queries of other users
      const took = this.#isDatabaseServer ? performance.now() - begin : requester.longestQuery
      if (took < NOTICEABLE_WAIT) endTurn()
      else setTimeout(endTurn, Math.min(REST_FACTOR * took, LONGEST_REST)).unref()
    }
    // the turn lasts until the work is done, even if the phone has hung up
    void working.catch(() => {}).then(isStranger && !signsIn ? endAfterRest : endTurn)
    return JSON.stringify((await inTime(working)) ?? null)
  }

  async #waitForMemory({ who, isStranger }: Client, { raw }: FastifyReply, size: number) {
    if (size <= SMALL) return
    const giveBack = await (isStranger ? this.#bytesToStrangers : this.#bytesToUsers).take(who, size)
    if (raw.destroyed) return giveBack()
    finished(raw, giveBack)
    raw.setTimeout(LONGEST_SILENCE, () => raw.destroy())
    const timer = setTimeout(() => raw.destroy(), LONGEST_WAIT + size / LEAST_BYTES_READ_PER_MS)
    finished(raw, () => clearTimeout(timer))
  }
}

async function inTime<T>(work: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout
  const end = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Refusal('操作超时，请稍后再试', 504)), LONGEST_WAIT)
  })
  return Promise.race([work, end]).finally(() => clearTimeout(timer))
}
