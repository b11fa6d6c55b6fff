import type { Life } from './life.ts'

/** Work that waits until the user stops typing, such as sums. A save starts it at once, and waits for its end. */
export class Pending {
  private readonly waiting = new Map<string | symbol, () => void>()
  private readonly running = new Set<Promise<unknown>>()

  constructor(private readonly life: Life) {}

  /** Does the work after `ms` milliseconds. If work of the same name waits already, this one is dropped. */
  later(ms: number, work: () => unknown, name: string | symbol = Symbol('work')) {
    if (this.waiting.has(name)) return
    const start = () => {
      stop()
      this.waiting.delete(name)
      this.run(work())
    }
    const stop = this.life.later(ms, start)
    this.waiting.set(name, start)
  }

  hurry() {
    for (const start of [...this.waiting.values()]) start()
  }

  /** Lets `finish` wait for work that is running already. */
  run(work: unknown) {
    if (!(work instanceof Promise)) return
    this.running.add(work)
    const done = () => this.running.delete(work)
    work.then(done, done)
  }

  /** Starts all that waits, and resolves when it is done. That includes work that is added meanwhile. */
  async finish() {
    while (this.waiting.size || this.running.size) {
      this.hurry()
      await Promise.allSettled(this.running)
    }
  }
}
