/** The server sends whole pages: this is the smallest one with the rows from `from` on. `skip` rows lie before. */
export function pageAround(from: number, count: number) {
  let pageSize = count
  while (Math.floor(from / pageSize) !== Math.floor((from + count - 1) / pageSize)) pageSize++
  const page = Math.floor(from / pageSize) + 1
  return { page, pageSize, skip: from - (page - 1) * pageSize }
}
