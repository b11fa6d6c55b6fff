/** Sorts a spreadsheet page by one column, as people read it: 2.25 before 2.5, and names by their sound. */
import { isNumeric, toNumber } from '#model/amount.ts'
import type { Column } from '#model/table.ts'
import { readingOf, textOf } from '#app/fields/readings.ts'
import { isEmpty } from '#app/fields/words.ts'

type Place = number | string

const collator = new Intl.Collator('zh-CN', { numeric: true })

function placeOf(value: unknown, column: Column): Place {
  const size = readingOf(column).order?.(value) ?? NaN
  if (!Number.isNaN(size)) return size
  const text = textOf(value, column)
  return isNumeric(text) ? toNumber(text) : text
}

function compare(a: Place, b: Place) {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  if (typeof a === 'string' && typeof b === 'string') return collator.compare(a, b)
  return typeof a === 'number' ? -1 : 1
}

/** Records without a value in this column come last in both directions. */
export function inOrder<One>(all: One[], column: Column, valueOf: (one: One) => unknown, descending: boolean): One[] {
  const [empty, filled]: [One[], { one: One; place: Place }[]] = [[], []]
  for (const one of all) {
    const value = valueOf(one)
    if (isEmpty(value)) empty.push(one)
    else filled.push({ one, place: placeOf(value, column) })
  }
  const way = descending ? -1 : 1
  return [...filled.sort((a, b) => way * compare(a.place, b.place)).map(({ one }) => one), ...empty]
}
