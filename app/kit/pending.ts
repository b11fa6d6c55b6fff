import type { Life } from './life.ts'

/** Work that waits for the user to finish typing. Before a record is saved it is started at once, and awaited. */
export class Pending {
  private readonly waiting = new Map<string | symbol, () => void>()
  private readonly running = new Set<Promise<unknown>>()

  constructor(private readonly life: Life) {}

  /** Work of the same name waits only once. */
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
