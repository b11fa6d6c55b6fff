/**
 * Limits how many requests or bytes the server works on at the same time: for each user or network, and for all
 * together. Requests beyond a limit wait for their turn.
 */
import { Refusal } from '#cloud/store/index.ts'

interface Limits {
  each: number
  all: number
  /** Milliseconds after which a request that waits is refused. */
  longestWait?: number
  /** How many requests of all callers together may wait. */
  mostWaiting?: number
}

interface Waiting {
  size: number
  go: () => void
}

/** No page sends as many requests at once as this. */
const MOST_WAITING_OF_ONE = 200

const busy = () => new Refusal('服务器繁忙，请稍后再试', 503)

export class Turns {
  #sizes = new Map<string, number>()
  #sum = 0
  #waiting = new Map<string, Waiting[]>()

  constructor(private limits: Limits) {}

  /** Waits for a turn, and returns the function that ends it. A `size` above the caller's limit counts as the limit. */
  async take(who: string, size = 1): Promise<() => void> {
    const counted = Math.min(size, this.limits.each)
    if (!this.#fits(who, counted) || this.#waiting.has(who)) await this.#wait(who, counted)
    else this.#count(who, counted)
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      this.#count(who, -counted)
      this.#startWaiting()
    }
  }

  #fits = (who: string, size: number) =>
    this.#sum + size <= this.limits.all && (this.#sizes.get(who) ?? 0) + size <= this.limits.each

  #count(who: string, size: number) {
    const newSize = (this.#sizes.get(who) ?? 0) + size
    if (newSize) this.#sizes.set(who, newSize)
    else this.#sizes.delete(who)
    this.#sum += size
  }

  #wait(who: string, size: number) {
    const { longestWait, mostWaiting } = this.limits
    const callersRequests = this.#waiting.get(who) ?? []
    if (callersRequests.length >= MOST_WAITING_OF_ONE) throw new Refusal('请求过多，请稍后再试', 429)
    if (mostWaiting && [...this.#waiting.values()].flat().length >= mostWaiting) throw busy()
    this.#waiting.set(who, callersRequests)
    return new Promise<void>((resolve, reject) => {
      const request: Waiting = { size, go: resolve }
      callersRequests.push(request)
      if (!longestWait) return
      const timer = setTimeout(() => {
        this.#giveUp(who, request)
        reject(busy())
      }, longestWait)
      request.go = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  #giveUp(who: string, request: Waiting) {
    const othersWaiting = this.#waiting.get(who)!.filter((other) => other !== request)
    if (othersWaiting.length) this.#waiting.set(who, othersWaiting)
    else this.#waiting.delete(who)
    this.#startWaiting()
  }

  /** Each caller gets one turn before anyone gets a second: with each turn he moves to the end of the Map. */
  #startWaiting() {
    for (const [who, [first, ...others]] of this.#waiting) {
      if (!this.#fits(who, first!.size)) continue
      this.#waiting.delete(who)
      if (others.length) this.#waiting.set(who, others)
      this.#count(who, first!.size)
      first!.go()
    }
  }
}
