/** Gives each caller so many turns at once, and all of them together so many; who wants more waits. */
import { Refusal } from './store/index.ts'

interface Limits {
  each: number
  all: number
}

/** So many of one caller's requests wait: no page asks for that much at once. */
const MOST_WAITING = 200

export class Turns {
  #taken = new Map<string, number>()
  #sum = 0
  #waiting: { who: string; size: number; go: () => void }[] = []

  constructor(private limits: Limits) {}

  /** Resolves the way to give the turn back, which works once. A turn that is larger than the limit takes all of it. */
  async take(who: string, size = 1): Promise<() => void> {
    const turn = Math.min(size, this.limits.each)
    if (!this.#fits(who, turn) || this.#waiting.some((one) => one.who === who)) await this.#wait(who, turn)
    else this.#count(who, turn)
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      this.#count(who, -turn)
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
    if (this.#waiting.filter((one) => one.who === who).length >= MOST_WAITING)
      throw new Refusal('请求过多，请稍后再试', 429)
    return new Promise<void>((go) => this.#waiting.push({ who, size, go }))
  }

  /** In the order in which they came; who has his share already is passed over. */
  #next() {
    const passed = new Set<string>()
    this.#waiting = this.#waiting.filter(({ who, size, go }) => {
      if (passed.has(who) || !this.#fits(who, size)) return passed.add(who)
      this.#count(who, size)
      go()
      return false
    })
  }
}
