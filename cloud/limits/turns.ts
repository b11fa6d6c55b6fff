/** Limits how many requests (or bytes) the server works on at once, for each caller and for all. The others wait. */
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

/** More than any page sends at once. */
const MOST_WAITING_OF_ONE = 200

const busy = () => new Refusal('服务器繁忙，请稍后再试', 503)

export class Turns {
  #taken = new Map<string, number>()
  #sum = 0
  #waiting = new Map<string, Waiting[]>()

  constructor(private limits: Limits) {}

  /** Waits for a turn, and resolves a function that ends it. A `size` above the caller's limit takes all of it. */
  async take(who: string, size = 1): Promise<() => void> {
    const counted = Math.min(size, this.limits.each)
    if (!this.#fits(who, counted) || this.#waiting.has(who)) await this.#wait(who, counted)
    else this.#count(who, counted)
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      this.#count(who, -counted)
      this.#next()
    }
  }

  #fits = (who: string, size: number) =>
    this.#sum + size <= this.limits.all && (this.#taken.get(who) ?? 0) + size <= this.limits.each

  #count(who: string, size: number) {
    const taken = (this.#taken.get(who) ?? 0) + size
    if (taken) this.#taken.set(who, taken)
    else this.#taken.delete(who)
    this.#sum += size
  }

  #wait(who: string, size: number) {
    const { longestWait, mostWaiting } = this.limits
    const own = this.#waiting.get(who) ?? []
    if (own.length >= MOST_WAITING_OF_ONE) throw new Refusal('请求过多，请稍后再试', 429)
    if (mostWaiting && [...this.#waiting.values()].flat().length >= mostWaiting) throw busy()
    this.#waiting.set(who, own)
    return new Promise<void>((resolve, reject) => {
      const one: Waiting = { size, go: resolve }
      own.push(one)
      if (!longestWait) return
      const timer = setTimeout(() => {
        this.#leave(who, one)
        reject(busy())
      }, longestWait)
      one.go = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  #leave(who: string, one: Waiting) {
    const left = this.#waiting.get(who)!.filter((other) => other !== one)
    if (left.length) this.#waiting.set(who, left)
    else this.#waiting.delete(who)
    this.#next()
  }

  /** Each caller gets one turn before anyone gets a second: who has more waiting is put at the end of the Map. */
  #next() {
    for (const [who, [first, ...others]] of this.#waiting) {
      if (!this.#fits(who, first!.size)) continue
      this.#waiting.delete(who)
      if (others.length) this.#waiting.set(who, others)
      this.#count(who, first!.size)
      first!.go()
    }
  }
}
