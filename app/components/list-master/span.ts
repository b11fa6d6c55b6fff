/** The server sends rows only by pages. On the page that is found, `skip` other rows come before the wanted ones. */
export function smallestPageWith(from: number, count: number) {
  let pageSize = count
  while (Math.floor(from / pageSize) !== Math.floor((from + count - 1) / pageSize)) pageSize++
  const page = Math.floor(from / pageSize) + 1
  return { page, pageSize, skip: from - (page - 1) * pageSize }
}
