/** Finds free numbers for new records, also for thousands that are stored together. */
import type { Doc } from '#model/request.ts'

/** `filter.ts` counts a search for more values as slow: the server may end it before it has found all. */
const LOOKED_UP_AT_ONCE = 99

/** Records that are stored together: no two of them get the same number. */
export class Batch {
  private readonly known = new Map<string, Set<string>>()
  private readonly made = new Map<string, Promise<unknown>>()

  constructor(private readonly records: Doc[] = []) {}

  numbersIn(field: string): Set<string> {
    const numbers = this.known.get(field) ?? new Set(this.records.map((record) => String(record[field] ?? '')))
    this.known.set(field, numbers)
    return numbers
  }

  /** Makes a source of numbers, for example, for the first record, and gives the others the same. */
  once<Made>(name: string, make: () => Promise<Made>): Promise<Made> {
    const made = (this.made.get(name) as Promise<Made> | undefined) ?? make()
    this.made.set(name, made)
    return made
  }
}

/** Goes through possible numbers and asks `freeAmong` which are free: first for a single one, then for many at once. */
export class FreeNumbers {
  private readonly rest: Iterator<string>
  private free: string[] = []
  private size = 1

  constructor(
    numbers: Iterable<string>,
    private readonly freeAmong: (numbers: string[]) => Promise<string[]>,
  ) {
    this.rest = numbers[Symbol.iterator]()
  }

  async next(taken: Set<string>): Promise<string | undefined> {
    for (;;) {
      const at = this.free.findIndex((one) => !taken.has(one))
      if (at >= 0) return this.free.splice(0, at + 1).at(-1)
      const some: string[] = []
      for (let next; some.length < this.size && !(next = this.rest.next()).done;)
        if (!taken.has(next.value)) some.push(next.value)
      if (!some.length) return undefined
      this.size = LOOKED_UP_AT_ONCE
      this.free = await this.freeAmong(some)
    }
  }
}
