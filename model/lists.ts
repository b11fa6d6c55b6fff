/** Lists that several people change at once: a record's files, a customer's contact persons. */

/**
 * What two have made of the same list, neither knowing of the other: whatever one has put in stands, and whatever one has
 * taken out is gone. Who changes an element takes it out, and puts in another.
 */
export function mergeLists(before: unknown[], mine: unknown[], theirs: unknown[]): unknown[] {
  const taken = without(before, theirs)
  // the same from both, or from one who sends it twice, is one
  const put = without(without(theirs, before), without(mine, before))
  return [...without(mine, taken), ...put]
}

function without(list: unknown[], others: unknown[]) {
  const left = new Map<string, number>()
  for (const one of others.map(written)) left.set(one, (left.get(one) ?? 0) + 1)
  return list.filter((one) => {
    const count = left.get(written(one)) ?? 0
    left.set(written(one), count - 1)
    return count <= 0
  })
}

/** Stored elements have lost the order of their fields. */
const written = (element: unknown): string =>
  JSON.stringify(element, (_, value) =>
    value && typeof value === 'object' && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
      : value,
  ) ?? ''
