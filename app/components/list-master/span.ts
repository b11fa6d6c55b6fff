/**
 * The back end gives pages, the list wants spans: the smallest page size of which one page holds the whole span, that
 * page, and how many of its rows lie before the span.
 */
export function pageAround(from: number, count: number) {
  let pageSize = count
  while (Math.floor(from / pageSize) !== Math.floor((from + count - 1) / pageSize)) pageSize++
  const page = Math.floor(from / pageSize) + 1
  return { page, pageSize, skip: from - (page - 1) * pageSize }
}
