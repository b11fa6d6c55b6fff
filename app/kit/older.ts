/** What browsers of 2021 lack: customers open shared pages on whatever phone they have. To be loaded first. */

function lacking(on: object, members: Record<string, (...args: any[]) => unknown>) {
  for (const [name, value] of Object.entries(members))
    if (!(name in on)) Object.defineProperty(on, name, { value, configurable: true, writable: true })
}

lacking(Array.prototype, {
  at(this: unknown[], place: number) {
    return this[place < 0 ? this.length + place : place]
  },
  findLastIndex(this: unknown[], fits: (one: unknown, place: number) => unknown) {
    let place = this.length
    while (place-- && !fits(this[place], place));
    return place
  },
})

lacking(Object, { hasOwn: (on: object, name: string) => Object.prototype.hasOwnProperty.call(on, name) })

lacking(AbortSignal, {
  timeout(ms: number) {
    const ending = new AbortController()
    setTimeout(() => ending.abort(), ms)
    return ending.signal
  },
})
