/** Everything that makes the list load. The newest load counts; what an older one brings later is dropped. */
import type { Doc, ZuvEvt } from '#model/request.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { zuvData } from '#app/common/fun/request.ts'
import { showFriends } from './friends.ts'
import { isFriendList, requestOf } from './list.ts'
import type { List } from './list.ts'
import { dress, modeOf } from './modes.ts'
import { pageAround } from './span.ts'

/** So many rows one request may bring, and one count may count. */
const MOST = 500

/** The first load, by the option that opened the page. Resolves true when it is done. */
export async function getStorage(list: List, optionid = '', opid = ''): Promise<true | undefined> {
  const { fa } = list
  const turn = ++list.turn
  if (da.groupInfo && da.groupInfo._id) da.gid = da.groupInfo._id
  const ids = fa.headArr ? fa.headArr[1] : []
  for (const slot of fa.tb_options?.listMode ?? []) slot.ind = ids.indexOf(slot.colname)
  const mode = modeOf(opid)
  dress(list)
  list.isLoad = 'loading'
  list.failed = false
  list.addShow = !mode.caption
  list.addText1 = mode.caption ?? '请选择'
  try {
    const datar = await mode.load?.(list, optionid)
    if (turn !== list.turn) return undefined
    if (!datar) {
      list.isLoad = 'noMore'
      return true
    }
    fa.zuvEvt1 = {
      datar: { M_action: 'ChaXun', page: 1, pageSize: fa.pageSize, ...datar },
      isLoad: 'loading',
      list: [],
    }
  } catch (reason) {
    if (turn === list.turn) fail(list, reason)
    return undefined
  }
  if (await replaceRows(list, fa.zuvEvt1, 0, fa.zuvEvt1.datar.pageSize)) void getCount(list, fa.zuvEvt1)
  return true
}

async function fetchRows({ datar }: ZuvEvt, from: number, count: number): Promise<Doc[]> {
  const { skip, ...page } = pageAround(from, count)
  const rows = await zuvData({ datar: { ...datar, ...page }, isLoad: 'loading', list: [] })
  return (rows || []).slice(skip, skip + count)
}

/** Shows other rows in place of those shown, once they are there. */
async function replaceRows(list: List, request: ZuvEvt, from = 0, count = list.fa.pageSize): Promise<boolean> {
  const turn = ++list.turn
  list.isLoad = 'loading'
  list.failed = false
  try {
    const rows = await fetchRows(request, from, count)
    if (turn !== list.turn) return false
    keepMarks(list.tbData, rows)
    list.tbData = rows
    list.from = from
    arrived(list, from + rows.length, rows.length < count)
    return true
  } catch (reason) {
    if (turn === list.turn) fail(list, reason)
    return false
  }
}

/** What was ticked or counted out stays so when its row comes anew. */
function keepMarks(before: Doc[], rows: Doc[]) {
  const marked = new Map(before.filter((row) => row.check || row.selectQuantity).map((row) => [row._id, row]))
  for (const row of rows) {
    const { check, selectQuantity } = marked.get(row._id) ?? {}
    if (check) row.check = check
    if (selectQuantity) row.selectQuantity = selectQuantity
  }
}

function arrived(list: List, end: number, isLast: boolean) {
  list.end = end
  list.isLoad = isLast ? 'noMore' : 'more'
  list.fa.page = Math.max(Math.ceil(end / list.fa.pageSize), 1)
}

/** The user was told by the request itself; the list says so too, and can be tried again. */
function fail(list: List, reason: unknown) {
  list.failed = true
  list.isLoad = 'more'
  if (reason) console.error(reason)
}

/** Appends the rows behind the last one. */
export async function loadmore(list: List) {
  if (isFriendList(list)) return showFriends(list, 'more')
  const request = requestOf(list)
  if (!request || list.isLoad !== 'more') return
  const turn = ++list.turn
  const { pageSize } = list.fa
  list.isLoad = 'loading'
  list.failed = false
  try {
    for (let added = 0; !added && list.isLoad === 'loading';) {
      const rows = await fetchRows(request, list.end, pageSize)
      if (turn !== list.turn) return
      // records that were added meanwhile push others down, which then come twice
      const known = new Set(list.tbData.map((row) => row._id))
      const fresh = rows.filter((row) => row._id === undefined || !known.has(row._id))
      list.tbData.push(...fresh)
      added = fresh.length
      const isLast = rows.length < pageSize
      if (added || isLast) arrived(list, list.end + rows.length, isLast)
      else list.end += rows.length
    }
  } catch (reason) {
    if (turn === list.turn) fail(list, reason)
  }
}

/** Loads anew what is shown, as far as one request reaches. */
export async function pullDownRefresh(list: List) {
  if (isFriendList(list)) return showFriends(list, 'more')
  const request = requestOf(list)
  if (!request) return
  const shown = Math.max(list.end - list.from, list.fa.pageSize)
  if (await replaceRows(list, request, list.from, Math.min(shown, MOST))) void getCount(list, request)
}

export interface PagerChange {
  type: 'prev' | 'next' | 'current' | 'manual'
  current: number
}

/** Shows one page alone. */
export async function showPage(list: List, page: number) {
  const request = requestOf(list)
  if (!request) return
  const { pageSize } = list.fa
  if (await replaceRows(list, request, (page - 1) * pageSize)) list.$page.scrollTo(0)
  else if (list.failed) list.fa.page = Math.max(Math.ceil(list.end / pageSize), 1)
}

const special = /[\^$()*+?.\\|[\]{}]/g
/** Word by word, from the first column on: a number finds its like, any other word what contains it. */
const condition = (word: string) =>
  Number(word) > 0 ? Number(word) : { $regex: word.replace(special, '\\$&'), $options: '$i' }

/** Typed words, in an empty mode, filter the columns in their order; otherwise the search request is run as it stands. */
export async function search(list: List, text: string, mode = '') {
  const { fa } = list
  if (!fa.zuvEvt1) return
  if (!fa.searchZuvEvt) {
    fa.searchZuvEvt = deepCopy(fa.zuvEvt1)
    list.words = []
  }
  if (!mode) searchWords(list, text)
  if (await replaceRows(list, fa.searchZuvEvt)) void getCount(list, fa.searchZuvEvt)
}

function searchWords(list: List, text: string) {
  const { zuvEvt1, searchZuvEvt, headArr } = list.fa
  if (!zuvEvt1 || !searchZuvEvt || !headArr) return
  const filter = (searchZuvEvt.datar.matchObj ??= {})
  const own = zuvEvt1.datar.matchObj ?? {}
  for (const id of list.words) {
    if (id in own) filter[id] = own[id]
    else delete filter[id]
  }
  const words = text.split(' ').slice(0, headArr[1].length)
  list.words = words.map((_, place) => headArr[1][place]!)
  words.forEach((word, place) => (filter[headArr[1][place]!] = condition(word)))
}

/** Counts what a request finds, and its sums: as far as two requests reach. */
export async function getCount(list: List, request: ZuvEvt) {
  const turn = ++list.countTurn
  const sum = { count: 0, summation: 0, sumquantity: 0 }
  for (let page = 1; page <= 2; page++) {
    const datar = { ...deepCopy(request.datar), M_action: 'ChaXunCount' as const, page, pageSize: MOST }
    const counted = await zuvData({ datar }).catch(() => undefined)
    if (!counted || turn !== list.countTurn) return
    sum.count += counted.total ?? 0
    sum.summation += counted.summation ?? 0
    sum.sumquantity += counted.sumquantity ?? 0
    list.dataSum = { ...sum }
    list.total = sum.count
    list.symbol = sum.count >= MOST ? '+' : ''
    if (counted.total >= MOST) continue
    if (list.isLoad === 'more' && !list.failed && list.end >= sum.count) list.isLoad = 'noMore'
    return
  }
}
