import type { Life } from './life.ts'

/** Work that has its time but can be hurried: what saves or hands back a record must not overtake it. */
export class Pending {
  private readonly waiting = new Map<string | symbol, () => void>()
  private readonly running = new Set<Promise<unknown>>()

  constructor(private readonly life: Life) {}

  /** Work of the same name waits once. */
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

  /** Starts all that waits. */
  hurry() {
    for (const start of [...this.waiting.values()]) start()
  }

  run(work: unknown) {
    if (!(work instanceof Promise)) return
    this.running.add(work)
    const done = () => this.running.delete(work)
    work.then(done, done)
  }

  /** Starts what waits and resolves when all is done, also what that work has put off in turn. */
  async finish() {
    while (this.waiting.size || this.running.size) {
      this.hurry()
      await Promise.allSettled(this.running)
    }
  }
}
