import type { Life } from './life.ts'

/** Work that waits while the user types, such as adding up an order. A save starts it at once, and awaits it. */
export class Pending {
  private readonly waiting = new Map<string | symbol, () => void>()
  private readonly running = new Set<Promise<unknown>>()

  constructor(private readonly life: Life) {}

  /**
   * Runs the work after `ms`, with what the user has typed by then. While the work waits, further calls with the
   * same name do nothing.
   */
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

  startNow() {
    for (const start of [...this.waiting.values()]) start()
  }

  /** A save waits for this work, which has already begun. */
  run(work: unknown) {
    if (!(work instanceof Promise)) return
    this.running.add(work)
    const done = () => this.running.delete(work)
    work.then(done, done)
  }

  /** Starts all work, and resolves when it is done, together with work that is added meanwhile. */
  async finish() {
    while (this.waiting.size || this.running.size) {
      this.startNow()
      await Promise.allSettled(this.running)
    }
  }
}
