/** Runs the commands of the buttons in the bar above a list, for example to export or delete rows. */
import { isTicking } from '#app/components/cards/choosing.ts'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { setExcelOut } from '#app/common/paper/export.ts'
import { sheetOf } from '#app/common/page/page.ts'
import { isPathToRoot } from '#app/common/page/path-to-root.ts'
import { printList } from '#app/common/paper/print.ts'
import { endShareVisit } from '#app/common/session/share.ts'
import { showsSums } from '#app/common/paper/sums.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { addFromFriend, changePressed, complain, editFriend, readAll } from './friends.ts'
import { callBar, tickedOrAllRows, isTicked, requestOf, setIcon, showTools } from './list.ts'
import type { List } from './list.ts'
import { endSearch, search } from './loads.ts'
import { modeOf } from './modes.ts'
import { fetchRows } from './paging.ts'
import { addDetail, openSiblingPage } from './navigation.ts'
import { batchDelete, IN_USE, lossInWords } from './removal.ts'
import { tickAll, tickNone } from './selection.ts'

const MOST_ROWS = 500 // in one exported file

type Command = (list: List, command: string) => unknown

/**
 * The end of the list alone proves nothing: a list that begins at a later page can reach its end
 * and still lack the rows before `from`.
 */
const showsAllRows = ({ isLoad, from }: List) => isLoad === 'noMore' && from === 0

/** Leaves out a total that can't be right: the count may have got no answer, or be hours old. */
const tellNotAll = ({ total, symbol }: List, action: string, count: number) =>
  toast(`只${action}${count}条${total > count ? `，共${total}${symbol}条` : ''}`)

/** Sums that are printed, exported or shared carry the time at which they were loaded. */
const withLoadTime = ({ fa, loadedAt }: List, rows: Doc[], time = loadedAt) =>
  showsSums(fa) ? rows.map((row) => ({ up_time: time, ...row })) : rows

/** Returns more than `MOST_ROWS` rows if the list has more: the user is then told that his file lacks some. */
async function rowsToExport(list: List): Promise<Doc[]> {
  const request = requestOf(list)
  // Ticked rows are exported as they are, and a list without a request, or one that already shows
  // everything, needs no fetch. Any other list is fetched from its first row, whatever page is on
  // the screen, and then carries the present time instead of `loadedAt`. A row that has an
  // `up_time` of its own keeps it in both cases.
  if (isTicking(list.fa) || !request || showsAllRows(list)) return withLoadTime(list, tickedOrAllRows(list))
  return withLoadTime(list, await waitFor(fetchRows(list, request, 0, MOST_ROWS + 1), '正在导出'), now())
}

/**
 * `navClick` looks up the second entry of an event among these keys. A handler gets the list and
 * the command itself, so that one function can serve several buttons: `changePressed` finds its
 * tool by the command, and `deleteChosen` chooses its rows by it.
 */
const commands: Record<string, Command> = {
  excelout: async (list) => {
    const { fa } = list
    // A failed fetch becomes undefined and ends the command, whereas a fetch that finds no rows
    // leads to a message.
    const rows = await rowsToExport(list).catch(() => undefined)
    if (!rows) return
    if (!rows.length) return toast('没有选中数据')
    const isTooLong = rows.length > MOST_ROWS
    // Too many ticked rows are refused as a whole. Without ticks the file is cut instead: of 501
    // fetched rows it gets the first 500, and the user is told so.
    if (isTooLong && isTicking(fa)) return toast('数据量超限，不能超过500条')
    const fileRows = await setExcelOut(rows.slice(0, MOST_ROWS), fa).catch(() => undefined)
    if (!fileRows) return
    // This waits until the rows of the file are ready, so that the user reads of no export that
    // has failed.
    if (isTooLong) tellNotAll(list, '导出了前', MOST_ROWS)
    list.$emit('mainEvent', [-1, 'ecxelout', fileRows, fa.config.title])
  },
  TBprint: async (list) => {
    const rows = withLoadTime(list, tickedOrAllRows(list))
    const job = await printList(rows, list.fa)
    if (!job) return
    // One of the three is enough. Ticked rows are all that the user asked for, and 20 shown rows
    // of a counted 20 are complete even while `isLoad` still says `more`.
    const isAll = isTicking(list.fa) || showsAllRows(list) || list.total === rows.length
    if (!isAll) tellNotAll(list, '打印了已显示的', rows.length)
    callBar(list, 'TBprint1', job)
  },
  share: async (list) => {
    const tbd = withLoadTime(list, tickedOrAllRows(list))
    if (!tbd.length) return toast('没有选中数据')
    // Ticking is already a choice, so only a user who has ticked nothing is asked.
    if (isTicking(list.fa) || (await confirmSharingAll(tbd, list.fa))) callBar(list, 'share1', { tbd, fa: list.fa })
  },
  'index.png': () => endShareVisit(),
  'affirm.png': (list) => (modeOf(list.fa.opid).confirm ?? addDetail)(list),
  showHelp: ({ fa, $page, $href }) => {
    // The last part of the route: `chat` for a route that ends in `tabbar-2/chat/chat`.
    const kind = $page.route.split('/').at(-1)
    const name = encodeURIComponent(fa.tb_options?.tbname ?? '')
    void $href(`/pages/helphInfo/helphInfo?type=${kind}&tbname=${fa.tbname}&cnTbname=${name}`)
  },
  'gear-filled': (list) => (list.settingsShow = true),
  search: (list) => (list.searchHidden = false),
  searchHidden: endSearch,
  filterSearch: (list) => {
    // The box must count as open before the search starts, since `requestOf` takes the request of
    // the search only while `searchHidden` is false.
    list.searchHidden = false
    return search(list, '', 'filterSearch')
  },
  transform: (list) => setIcon(list, list.fa.config.rightIcon === 'gear-filled' ? 'search' : 'gear-filled'),
  checkbox: tickAll,
  'checkbox-filled': tickNone,
  selectDelete: deleteChosen,
  allDelete: deleteChosen,
  table: ({ fa, $href, $page }) => void $href(`${sheetOf(fa, $page.route)}?id=${fa.optionid}&back=1`),
  'push.png': (list) => openSiblingPage(list, 'ListAdd?ListAddId=ListAdd&back=1'),
  'read.png': readAll,
  editFriend,
  addGroupBook: (list) => addFromFriend(list, '/pages/tabbar/tabbar-5/group/groupBook/Edit'),
  addStaff: (list) => addFromFriend(list, '/pages/tabbar/tabbar-5/group/personnel/staff/Edit'),
  complain,
  clearInfo: changePressed,
  unfollow: changePressed,
  follow: changePressed,
  delFriend: changePressed,
  blacken: changePressed,
  bleach: changePressed,
}

/**
 * A path to the root is only stored as the route of the list. `Object.hasOwn` keeps inherited
 * names such as `toString` from passing as commands, and an unknown command does nothing. The
 * result of the handler is returned, so a caller can wait for it.
 */
export function navClick(list: List, [, command]: MainEvent) {
  if (isPathToRoot(command)) list.fa.limit.route = command
  else if (Object.hasOwn(commands, command)) return commands[command]!(list, command)
}

/** Asks the user before he shares all rows: a customer who gets the link could read the records of other customers. */
function confirmSharingAll(rows: Doc[], { tb_options }: PageData) {
  if (rows.length === 1) return true
  // A partner counts once, by `supplier_fid` or, if that is empty, by name; rows with neither are
  // left out. Two rows with the id 7 and one that has only a name make 2 partners.
  const partners = new Set(rows.map(({ supplier_fid, supplier }) => supplier_fid || supplier).filter(Boolean)).size
  // Cuts the word for "name" from the column title, so that 供应商名称 is counted as 供应商. Without such
  // a column the question tells only the number of rows.
  const title = tb_options?.columns.find(({ id }) => id === 'supplier')?.title.replace(/名称|姓名/, '')
  const whose = partners && title ? `，涉及 ${partners} 个${title}` : ''
  const content = `没有选中数据，将分享显示的全部 ${rows.length} 条${whose}。`
  return modal({ title: '提示', content, confirmText: '全部分享' })
}

/** Deletes the ticked rows. `allDelete`, which no page offers yet, deletes all rows if the user is not ticking any. */
async function deleteChosen(list: List, command: string) {
  // `selectDelete` takes only ticked rows that are in view. `tickedOrAllRows` also includes ticked
  // rows that a search hides.
  const chosenRows = command === 'selectDelete' ? list.tbData.filter(isTicked) : tickedOrAllRows(list)
  if (!chosenRows.length) return toast('没有选中数据')
  // A row without `used` can be deleted like one with 0, because `Number(undefined)` is NaN and
  // counts as false.
  const rows = chosenRows.filter((row) => !Number(row.used))
  if (!rows.length) return toast(IN_USE)
  showTools(list, { selectDelete: false, allDelete: false })
  setIcon(list, 'search')
  const content = '删除数据无法恢复，确定要删除吗？'
  const lossText = await lossInWords(list, rows)
  // Only undefined ends the command here; an empty text still leads to the question.
  if (lossText === undefined) return
  // If the user ticks 5 rows and 2 of them are in use, the question adds that 2 are kept, and 3
  // are handed to `batchDelete`.
  const keptCount = chosenRows.length - rows.length
  const loses = keptCount ? `${lossText}\n另有 ${keptCount} 条已经被使用，将保留` : lossText
  if (!(await modal({ title: '提示', content, confirmText: '确定删除', loses }))) return
  if (list.fa.permission.del) await batchDelete(list, rows)
  else toast('权限不足')
}
