/** Finds free numbers for new records, also for thousands that are stored together. */
import type { Doc } from '#model/request.ts'

/** A search for 100 or more numbers counts as slow (see `filter.ts`): the server stops it if it takes too long. */
const LOOKED_UP_AT_ONCE = 99

/** Records that are stored together: no two of them get the same number. */
export class Batch {
  private readonly numbersByField = new Map<string, Set<string>>()
  private readonly madeByName = new Map<string, Promise<unknown>>()

  constructor(private readonly records: Doc[] = []) {}

  numbersIn(field: string): Set<string> {
    const numbers = this.numbersByField.get(field) ?? new Set(this.records.map((record) => String(record[field] ?? '')))
    this.numbersByField.set(field, numbers)
    return numbers
  }

  /** Calls `make` for the first record only. The others get the same result, such as a source of numbers. */
  once<Made>(name: string, make: () => Promise<Made>): Promise<Made> {
    const made = (this.madeByName.get(name) as Promise<Made> | undefined) ?? make()
    this.madeByName.set(name, made)
    return made
  }
}

/** Goes through possible numbers and asks `freeAmong` which are free: first for a single one, then for many at once. */
export class FreeNumbers {
  private readonly candidates: Iterator<string>
  private freeNumbers: string[] = []
  private size = 1

  constructor(
    numbers: Iterable<string>,
    private readonly freeAmong: (numbers: string[]) => Promise<string[]>,
  ) {
    this.candidates = numbers[Symbol.iterator]()
  }

  async next(takenNumbers: Set<string>): Promise<string | undefined> {
    for (;;) {
      const at = this.freeNumbers.findIndex((one) => !takenNumbers.has(one))
      if (at >= 0) return this.freeNumbers.splice(0, at + 1).at(-1)
      const nextCandidates: string[] = []
      for (let next; nextCandidates.length < this.size && !(next = this.candidates.next()).done;)
        if (!takenNumbers.has(next.value)) nextCandidates.push(next.value)
      if (!nextCandidates.length) return undefined
      this.size = LOOKED_UP_AT_ONCE
      this.freeNumbers = await this.freeAmong(nextCandidates)
    }
  }
}
