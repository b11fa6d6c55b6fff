/** The data of the list component (list-master.vue), and small functions that its files share. */
import type { Doc, Filter, ZuvEvt } from '#model/request.ts'
import { isTicking } from '#app/components/cards/choosing.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { Life } from '#app/kit/life.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import type { MainEvent } from '#app/common/data/event.ts'
import { NOTHING_TO_TELL } from '#app/common/request/failure.ts'

export const emptyList = () => ({
  /** The rows shown, or the entries of a menu, the tiles of the workbench, the rights of a position. */
  tbData: [] as Doc[],
  isLoad: 'loading' as 'loading' | 'more' | 'noMore',
  failed: false,
  mustReload: false,
  openedWith: ['', ''] as [optionid: string, opid: string],
  /** How often the list has begun to load rows, and to count them. Answers to earlier requests are dropped. */
  newestLoad: 0,
  newestCount: 0,
  /** Chosen rows that a search or another page of the list hides. */
  outOfSight: [] as Doc[],
  keepsTicksInSearch: false,
  shownRequest: undefined as ZuvEvt | undefined,
  /** The list shows `slice(from, end)` of all rows that the request finds. */
  from: 0,
  end: 0,
  total: 1,
  loadedAt: 0,
  countedSums: { count: 0, summation: 0, sumquantity: 0 } as Sums,
  /** "+" behind the count of a list with 500 rows or more. */
  symbol: '',
  searchHidden: true,
  searchBoxFilter: {} as Filter,
  lastSearchFormFilter: undefined as Filter | undefined,
  /** What the user has typed into the search box. */
  typedText: '',
  insteadOfAddButton: undefined as string | undefined,
  noData: '空空如也！',
  pressedFriend: undefined as Doc | undefined,
  maxNum: 1e15, // the quantity that the user enters for an article must be smaller
  /** `gridShow`: the tiles of the workbench are there; `angleShow`: the numbers on them are up to date. */
  gridShow: false,
  angleShow: false,
  settingsShow: false,
})

export interface Sums {
  count: number
  summation: number
  sumquantity: number
  isPart?: boolean
}

export type List = ReturnType<typeof emptyList> & {
  fa: PageData
  $life: Life
  $page: PageHandle
  $href: (url: string, kind?: number) => unknown
  $emit: (event: 'mainEvent', payload: MainEvent) => void
}

export const requestOf = (list: List): ZuvEvt | undefined =>
  (!list.searchHidden && list.fa.searchZuvEvt) || list.fa.zuvEvt1 || undefined

export const isFriendList = (list: List) => list.fa.opid === 'friendId'

/** The page that sets the rights of a position, with a row for each table. */
export const isRightsMatrix = (list: List) => list.fa.opid === 'ListArrId'

export const isTicked = (row: Doc) => Number(row.check) === 1

export const tickedRows = ({ tbData, outOfSight }: List) => [...outOfSight, ...tbData].filter(isTicked)

export const tickedOrAllRows = (list: List) => (isTicking(list.fa) ? tickedRows(list) : list.tbData)

/** The quantity may be a text that is no number: it is checked when the user confirms. */
export const rowsWithQuantity = ({ tbData, outOfSight }: List) => [...outOfSight, ...tbData].filter(hasQuantity)

export const hasQuantity = ({ selectQuantity }: Doc) => Boolean(selectQuantity)

export const strangersToFollow = ({ fa, tbData, outOfSight }: List) =>
  fa.opid === 'ListAddId' ? [...outOfSight, ...tbData].filter(({ state }) => Number(state) === 1) : []

export const canAdd = (list: List) =>
  list.insteadOfAddButton === undefined && !isTicking(list.fa) && !rowsWithQuantity(list).length

export const callBar = (list: List, operation: string, payload: unknown = '') =>
  list.$emit('mainEvent', [-1, 'navbar', payload, operation])

export function setIcon(list: List, icon: string) {
  list.fa.config.rightIcon = icon
  callBar(list, 'activate')
}

export function showTools({ fa }: List, tools: Record<string, boolean>) {
  for (const [name, isShown] of Object.entries(tools)) if (fa.tool[name]) fa.tool[name].check = isShown
}

export async function ignoreToldFailure(work: () => Promise<unknown>) {
  try {
    await work()
  } catch (reason) {
    if (reason !== NOTHING_TO_TELL) throw reason
  }
}
