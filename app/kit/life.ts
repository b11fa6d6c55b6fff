/** `this.$life` of each page and component: timers, listeners and waits that end with it. */
import { on, once } from './bus.ts'

export class Life {
  private endings?: Set<() => void>
  ended = false

  later(ms: number, work: () => void): () => void {
    return this.track((done) => {
      const timer = setTimeout(() => {
        done()
        work()
      }, ms)
      return () => clearTimeout(timer)
    })
  }

  every(ms: number, work: () => void): () => void {
    return this.track(() => {
      const timer = setInterval(work, ms)
      return () => clearInterval(timer)
    })
  }

  on(event: string, handler: (payload: any) => void): () => void {
    return this.track(() => on(event, handler))
  }

  once(event: string, handler: (payload: any) => void): () => void {
    return this.track((done) =>
      once(event, (payload) => {
        done()
        handler(payload)
      }),
    )
  }

  /** Never resolves if the component ends before the event. */
  next(event: string): Promise<any> {
    return new Promise((resolve) => this.once(event, resolve))
  }

  onEnd(ending: () => void) {
    if (this.ended) ending()
    else this.track(() => ending)
  }

  end() {
    this.ended = true
    const endings = this.endings
    this.endings = undefined
    endings?.forEach((stop) => stop())
  }

  private track(start: (done: () => void) => () => void): () => void {
    if (this.ended) return () => {}
    const endings = (this.endings ??= new Set())
    let halt = () => {}
    const stop = () => {
      endings.delete(stop)
      halt()
    }
    endings.add(stop)
    halt = start(() => endings.delete(stop))
    return stop
  }
}

/** Unlike `$life.later`, this does its work also if the page has been closed. */
export function later(ms: number, work: () => void) {
  const timer = setTimeout(work, ms)
  return () => clearTimeout(timer)
}

export const pause = (ms = 0) => new Promise<void>((resolve) => void later(ms, resolve))
