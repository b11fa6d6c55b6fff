/** What the list component keeps, and how its files see it. */
import type { Doc, Filter, ZuvEvt } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { Life } from '#app/kit/life.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import type { MainEvent } from '#app/templates/entityPage.ts'

export const start = () => ({
  /** The rows shown; in menus, the workbench and the rights matrix the entries that the page hands in. */
  tbData: [] as Doc[],
  isLoad: 'loading' as 'loading' | 'more' | 'noMore',
  failed: false,
  /** The load that counts; answers of older ones are dropped. */
  turn: 0,
  countTurn: 0,
  /** Where the shown rows lie among all that the request finds: from the first one's place to behind the last one's. */
  from: 0,
  end: 0,
  total: 1,
  dataSum: { count: 0, summation: 0, sumquantity: 0 },
  /** Behind a count that stopped counting. */
  symbol: '',
  /** False while the search box is open. */
  searchHidden: true,
  /** The columns that the last typed words filter. */
  words: [] as string[],
  /** The bottom button adds a record; otherwise a caption stands in its place. */
  addShow: true,
  addText: '去添加',
  addText1: '请选择',
  noData: '空空如也！',
  /** The friend whose row was last pressed long. */
  selInd: -1,
  maxNum: 1e15,
})

export type List = ReturnType<typeof start> & {
  fa: PageData
  $life: Life
  $page: PageHandle
  $href: (url: string, kind?: number) => unknown
  $emit: (event: 'mainEvent', payload: MainEvent) => void
}

/** The request behind the rows: the search while there is one, else the list's own. */
export const requestOf = (list: List): ZuvEvt | undefined =>
  (!list.searchHidden && list.fa.searchZuvEvt) || list.fa.zuvEvt1 || undefined

export const isFriendList = (list: List) => list.fa.opid === 'friendId'

/** The filter for the rows of whoever the table's rows belong to: the active company, or the user. */
export const ownerOf = (fa: PageData): Filter => (fa.mainID === 'uid' ? { uid: da.uid } : { gid: da.gid })
