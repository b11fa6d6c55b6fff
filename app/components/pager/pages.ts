/**
 * Works out the last page of a list and the row of page numbers with its gaps.
 */
export const GAP = '...'

export const lastPage = (total: number, pageSize: number) => (total && pageSize ? Math.ceil(total / pageSize) : 1)

/** The numbers around the shown page, with gaps when there are more than `count`. */
export function pageTags(shown: number, last: number, count = 7): (number | typeof GAP)[] {
  // For 7 numbers this is 4: up to page 4 the row starts without a gap.
  const half = (count + 1) / 2
  const range = (from: number, to: number) =>
    Array.from({ length: Math.max(to - from + 1, 0) }, (_, place) => from + place).filter((n) => n >= 1 && n <= last)
  const fits = last <= count
  if (shown <= half) return fits ? [1, ...range(2, count)] : [1, ...range(2, count - 1), GAP, last]
  if (shown + 2 <= last - half + 1) return [1, GAP, ...range(shown - half + 2, shown + half - 2), GAP, last]
  // For page 18 of 20 this gives 14 to 19; the gap then takes the place of 14.
  const end = range(Math.min(shown - half, last - count) + 1, last - 1)
  return fits ? [...end, last] : [1, GAP, ...end.slice(1), last]
}
