/** Adds functions that browsers of 2020 lack: customers open shared pages on old phones. Must be imported first. */

function addMissing(on: object, members: Record<string, (...args: any[]) => unknown>) {
  // A function the browser already has stays. `defineProperty` leaves the new ones non-enumerable,
  // so a `for...in` over an array does not list them.
  for (const [name, value] of Object.entries(members))
    if (!(name in on)) Object.defineProperty(on, name, { value, configurable: true, writable: true })
}

addMissing(Array.prototype, {
  at(this: unknown[], place: number) {
    // For three items, `at(-1)` reads place 2, and `at(-4)` reads place -1, which is undefined.
    return this[place < 0 ? this.length + place : place]
  },
  findLast(this: unknown[], fits: (one: unknown, place: number) => unknown) {
    // Without a match the index is -1, so this gives undefined.
    return this[this.findLastIndex(fits)]
  },
  findLastIndex(this: unknown[], fits: (one: unknown, place: number) => unknown) {
    for (let place = this.length - 1; place >= 0; place--) if (fits(this[place], place)) return place
    return -1
  },
})

addMissing(String.prototype, {
  replaceAll(this: string, part: string | RegExp, by: any) {
    return typeof part === 'string' ? this.split(part).join(by) : this.replace(part, by)
  },
})

// Called through the prototype, it also works on objects made by `Object.create(null)`.
addMissing(Object, { hasOwn: (on: object, name: string) => Object.prototype.hasOwnProperty.call(on, name) })

addMissing(AbortSignal, {
  timeout(ms: number) {
    const ending = new AbortController()
    setTimeout(() => ending.abort(), ms)
    return ending.signal
  },
})
