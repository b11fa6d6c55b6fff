/** Fetches the rows of a list by their places, for example the 20th to the 30th that a request finds. */
import type { Doc, ZuvEvt } from '#model/request.ts'
import { withArticleAsSold } from '#model/voucher.ts'
import { loadReferred } from '#app/common/record/referred.ts'
import { zuvData } from '#app/common/request/request.ts'
import type { List } from './list.ts'
import { smallestPageWith } from './span.ts'

async function rowsAt({ datar }: ZuvEvt, from: number, count: number, quiet = false): Promise<Doc[]> {
  const { skip, ...page } = smallestPageWith(from, count)
  const rows = await zuvData({ datar: { ...datar, ...page }, isLoad: 'loading', list: [], quiet })
  return (rows || []).slice(skip, skip + count).map(withArticleAsSold)
}

export async function fetchRows({ fa }: List, request: ZuvEvt, from: number, count: number): Promise<Doc[]> {
  const rows = await rowsAt(request, from, count)
  await loadReferred(fa, rows)
  return rows
}

/**
 * Returns the next page, and in `movedUp` the rows just before it that the list does not show yet. There are such rows
 * when a colleague has deleted a row that the list shows: all rows below it have moved up.
 */
export async function nextRows(list: List, request: ZuvEvt, count: number) {
  const { from, end, tbData } = list
  const shownIds = new Set(tbData.map(({ _id }) => _id))
  const isShown = ({ _id }: Doc) => shownIds.has(_id)
  const [page, neighbour] = await Promise.all([
    fetchRows(list, request, end, count),
    end > from ? rowsAt(request, end - 1, 1, true) : [],
  ])
  const movedUp: Doc[] = []
  for (let at = end, meetsShownRow = neighbour.some(isShown); !meetsShownRow && at > from;) {
    const start = Math.max(at - count, from)
    const rows = await fetchRows(list, request, start, at - start)
    const last = rows.findLastIndex(isShown)
    movedUp.unshift(...rows.slice(last + 1))
    meetsShownRow = last >= 0
    at = start
  }
  return { page, movedUp }
}
