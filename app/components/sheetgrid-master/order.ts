/** Sorts a spreadsheet page by one column, as people read it: 2.25 before 2.5, and names by their sound. */
import { isNumeric, toNumber } from '#model/amount.ts'
import type { Column } from '#model/table.ts'
import { readingOf, textOf } from '#app/fields/readings.ts'
import { isEmpty } from '#app/fields/words.ts'

type SortKey = number | string

const collator = new Intl.Collator('zh-CN', { numeric: true })

function keyOf(value: unknown, column: Column): SortKey {
  const size = readingOf(column).order?.(value) ?? NaN
  if (!Number.isNaN(size)) return size
  const text = textOf(value, column)
  return isNumeric(text) ? toNumber(text) : text
}

function compare(a: SortKey, b: SortKey) {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  if (typeof a === 'string' && typeof b === 'string') return collator.compare(a, b)
  return typeof a === 'number' ? -1 : 1
}

/** Records without a value in this column come last in both directions. */
export function inOrder<One>(all: One[], column: Column, valueOf: (one: One) => unknown, descending: boolean): One[] {
  const [empty, filled]: [One[], { one: One; key: SortKey }[]] = [[], []]
  for (const one of all) {
    const value = valueOf(one)
    if (isEmpty(value)) empty.push(one)
    else filled.push({ one, key: keyOf(value, column) })
  }
  const way = descending ? -1 : 1
  return [...filled.sort((a, b) => way * compare(a.key, b.key)).map(({ one }) => one), ...empty]
}
