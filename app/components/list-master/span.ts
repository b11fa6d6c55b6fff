/**
 * The server sends rows only by pages. This finds the smallest page that has all the wanted rows.
 * `skip` is the number of other rows before them on that page.
 */
export function smallestPageWith(from: number, count: number) {
  let pageSize = count
  while (Math.floor(from / pageSize) !== Math.floor((from + count - 1) / pageSize)) pageSize++
  const page = Math.floor(from / pageSize) + 1
  return { page, pageSize, skip: from - (page - 1) * pageSize }
}
