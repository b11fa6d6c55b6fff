/** Loads rows when a list opens, scrolls, searches or is pulled down. When loads overlap, only the newest counts. */
import { toRaw } from 'vue'
import { sum } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import type { Doc, ZuvEvt } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { isWithheld } from '#app/common/page/rights.ts'
import { zuvData } from '#app/common/request/request.ts'
import { goToCompanyOfRecord } from '#app/common/session/company.ts'
import { writeAddress } from '#app/kit/address.ts'
import { redirectTo } from '#app/kit/pages.ts'
import { lastPage } from '../pager/pages.ts'
import { loadFriends, pullFriendsDown, showFriends, showMoreFriends } from './friends.ts'
import { isFriendList, requestOf } from './list.ts'
import type { List } from './list.ts'
import { adaptBar, modeOf, sumsOfWhatIsLeft } from './modes.ts'
import { fetchRows, nextRows } from './paging.ts'
import { filterOf, searchRequest, stillWanted } from './search.ts'
import { keepChoice } from './selection.ts'

const MOST_ROWS = 500 // in one request

/** Loads rows when the page opens. `opid` is the option in its address, such as `id`. */
export async function getStorage(list: List, optionid = '', opid = ''): Promise<true | undefined> {
  const { fa } = list
  const thisLoad = ++list.newestLoad
  const { load, insteadOfAddButton, tableOfRecord, keepsTicksInSearch = false } = modeOf(opid)
  if (da.groupInfo && da.groupInfo._id) da.gid = da.groupInfo._id
  const ids = fa.headArr ? fa.headArr[1] : []
  for (const slot of fa.tb_options?.listMode ?? []) slot.ind = ids.indexOf(slot.colname)
  adaptBar(list)
  Object.assign(list, {
    openedWith: [optionid, opid],
    isLoad: 'loading',
    failed: false,
    insteadOfAddButton,
    keepsTicksInSearch,
  })
  try {
    const query = await load?.(list, optionid)
    if (thisLoad !== list.newestLoad) return undefined
    fa.zuvEvt1 = query
      ? { datar: { M_action: 'ChaXun', page: 1, pageSize: fa.pageSize, ...query }, isLoad: 'loading', list: [] }
      : ''
  } catch (reason) {
    if (thisLoad === list.newestLoad) showFailure(list, reason)
    return undefined
  }
  if (!fa.zuvEvt1) {
    if (!isFriendList(list)) list.isLoad = 'noMore'
    return true
  }
  if (list.typedText && !list.searchHidden) {
    await search(list, list.typedText)
    return true
  }
  const { datar } = fa.zuvEvt1
  const isShown = await showRowsFrom(list, fa.zuvEvt1, 0, datar.pageSize)
  // the address may name a record in another of the user's companies: then the page opens anew there
  const recordTable = isShown && !list.tbData.length && tableOfRecord?.(list)
  if (recordTable && (await goToCompanyOfRecord(list, recordTable, optionid).catch(() => false)))
    await list.$page.leave(() => redirectTo(writeAddress(list.$page)))
  return true
}

async function showRowsFrom(list: List, request: ZuvEvt, from = 0, count = list.fa.pageSize): Promise<boolean> {
  const thisLoad = ++list.newestLoad
  list.isLoad = 'loading'
  list.failed = false
  try {
    const rows = await fetchRows(list, request, from, count)
    if (thisLoad !== list.newestLoad) return false
    // meanwhile colleagues have deleted the records of this page
    if (from && !rows.length) return await showRowsFrom(list, request, Math.max(from - list.fa.pageSize, 0), count)
    keepChoice(list, rows, list.tbData)
    list.tbData = rows
    list.shownRequest = request
    list.from = from
    list.mustReload = false
    list.loadedAt = now()
    setEnd(list, from + rows.length, rows.length < count)
    void getCount(list, request).then((count) => {
      if (thisLoad === list.newestLoad && list.isLoad === 'more' && list.end >= count) list.isLoad = 'noMore'
    })
    return true
  } catch (reason) {
    if (thisLoad !== list.newestLoad) return false
    if (toRaw(list.shownRequest) !== toRaw(request)) clearRows(list)
    list.mustReload = true
    showFailure(list, reason)
    return false
  }
}

/** Removes the old rows when a new search fails: the user would take them for the new results. */
function clearRows(list: List) {
  keepChoice(list, [], list.tbData)
  Object.assign(list, { tbData: [], from: 0, end: 0, countedSums: { count: 0, summation: 0, sumquantity: 0 } })
}

function setEnd(list: List, end: number, isLast: boolean) {
  list.end = end
  list.isLoad = isLast ? 'noMore' : 'more'
  list.fa.page = lastPage(end, list.fa.pageSize)
}

function showFailure(list: List, reason: unknown) {
  list.failed = true
  list.isLoad = 'more' // the user can try again
  if (reason) console.error(reason)
}

export async function loadmore(list: List) {
  if (isFriendList(list)) return showMoreFriends(list)
  const request = requestOf(list)
  if (!request || list.isLoad !== 'more') return
  if (list.mustReload) return pullDownRefresh(list)
  const thisLoad = ++list.newestLoad
  const { pageSize } = list.fa
  list.isLoad = 'loading'
  list.failed = false
  try {
    for (let added = 0, isLast = false; !added && !isLast;) {
      const { page, movedUp } = await nextRows(list, request, pageSize)
      if (thisLoad !== list.newestLoad) return
      // if a colleague adds a record, the rows move down: the next page begins with a row that the list already shows
      const shownIds = new Set(list.tbData.map((row) => row._id))
      const isNew = ({ _id }: Doc) => _id === undefined || (!shownIds.has(_id) && shownIds.add(_id))
      const newRows = [...movedUp, ...page].filter(isNew)
      keepChoice(list, newRows)
      list.tbData.push(...newRows)
      added = newRows.length
      isLast = page.length < pageSize
      setEnd(list, list.end + page.length, isLast)
    }
  } catch (reason) {
    if (thisLoad === list.newestLoad) showFailure(list, reason)
  }
}

/** Loads the next rows after some were deleted or settled. If the page stays empty, shows the page before it. */
export async function fillUp(list: List) {
  // a load that began earlier would bring the deleted rows back
  if (list.isLoad === 'loading') return pullDownRefresh(list)
  void getCount(list)
  if (list.tbData.length < list.fa.pageSize) await loadmore(list)
  if (list.from && !list.tbData.length && !list.failed) await pullDownRefresh(list)
}

export async function pullDownRefresh(list: List) {
  if (isFriendList(list)) return list.failed ? loadFriends(list) : pullFriendsDown(list)
  const request = requestOf(list)
  const shownCount = Math.max(list.end - list.from, list.fa.pageSize)
  if (!request && list.failed) await getStorage(list, ...list.openedWith)
  else if (request) await showRowsFrom(list, request, list.from, Math.min(shownCount, MOST_ROWS))
}

export async function showPage(list: List, page: number) {
  const request = requestOf(list)
  if (!request) return
  if (await showRowsFrom(list, request, (page - 1) * list.fa.pageSize)) list.$page.scrollTo(0)
  else if (list.failed) list.fa.page = lastPage(list.end, list.fa.pageSize)
}

/** The user has typed `text` into the search box. If `mode` is set, he has changed the filter form instead. */
export async function search(list: List, text: string, mode = '') {
  const { fa } = list
  if (!mode) list.typedText = text
  if (isFriendList(list)) return showFriends(list)
  const listRequest = fa.zuvEvt1
  // the list is still being prepared, or has failed: once it can load, `getStorage` searches it
  if (!listRequest) return
  if (mode) list.searchBoxFilter = stillWanted(list.searchBoxFilter, list.lastSearchFormFilter, fa.searchFilter)
  else list.searchBoxFilter = filterOf(text, fa, listRequest)
  list.lastSearchFormFilter = fa.searchFilter
  fa.searchZuvEvt = searchRequest(fa, listRequest, list.searchBoxFilter)
  await showRowsFrom(list, fa.searchZuvEvt)
}

export async function endSearch(list: List) {
  const { fa } = list
  const hasSearched = Boolean(fa.searchZuvEvt)
  Object.assign(fa, { searchZuvEvt: '', searchFilter: undefined })
  Object.assign(list, { searchHidden: true, searchBoxFilter: {}, lastSearchFormFilter: undefined, typedText: '' })
  if (isFriendList(list)) showFriends(list)
  else if (hasSearched && fa.zuvEvt1) await showRowsFrom(list, fa.zuvEvt1)
}

/** Whether the server tells the user only his own pay, so that the sum leaves out his colleagues'. */
const isWithheldSum = ({ fa }: List) =>
  Boolean(fa.tb_options?.columns.some((column) => column.id === 'dueAmount' && isWithheld(fa, column)))

/** The server counts 500 rows at a time, and is asked twice at most. Returns infinity if there may be more. */
export async function getCount(list: List, request = requestOf(list)): Promise<number> {
  if (!request) return Infinity
  const thisCount = ++list.newestCount
  const sums = { count: 0, summation: 0, sumquantity: 0 }
  for (let page = 1; page <= 2; page++) {
    const datar = {
      ...request.datar,
      ...sumsOfWhatIsLeft(list),
      M_action: 'ChaXunCount' as const,
      page,
      pageSize: MOST_ROWS,
    }
    const reply = await zuvData({ datar, quiet: true }).catch(() => undefined)
    if (thisCount !== list.newestCount) return Infinity
    // no answer came: the list must not go on showing the sums of its previous request
    if (!reply && page === 1) list.countedSums = sums
    if (!reply) return Infinity
    sums.count += reply.total ?? 0
    sums.summation = sum(sums.summation, reply.summation)
    sums.sumquantity = sum(sums.sumquantity, reply.sumquantity)
    list.countedSums = { ...sums, isPart: reply.total >= MOST_ROWS || isWithheldSum(list) }
    list.total = sums.count
    list.symbol = sums.count >= MOST_ROWS ? '+' : ''
    if (reply.total < MOST_ROWS) return sums.count
  }
  return Infinity
}
