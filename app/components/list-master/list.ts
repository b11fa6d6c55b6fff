/** What the list component keeps, and how its files see it. */
import type { Doc, Filter, ZuvEvt } from '#model/request.ts'
import { isChecking } from '#app/components/cards/choosing.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { Life } from '#app/kit/life.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import type { MainEvent } from '#app/common/data/event.ts'

export const start = () => ({
  /** The rows shown; in menus, the workbench and the rights matrix the entries that the page hands in. */
  tbData: [] as Doc[],
  isLoad: 'loading' as 'loading' | 'more' | 'noMore',
  failed: false,
  /** The shown rows could not be loaded anew, and may be out of date. */
  stale: false,
  /** The option that opened the page, to begin again after a failure. */
  opened: ['', ''] as [optionid: string, opid: string],
  /** The number of the newest load, and of the newest count: answers to older ones are dropped. */
  turn: 0,
  countTurn: 0,
  /** Chosen rows that a search or another page of the list hides. */
  outOfSight: [] as Doc[],
  keepsTicks: false,
  /** The request that has brought the shown rows. */
  shownBy: undefined as ZuvEvt | undefined,
  /** Where the shown rows lie among all that the request finds: from the first one's place to behind the last one's. */
  from: 0,
  end: 0,
  total: 1,
  loadedAt: 0,
  /** What the request finds, counted and summed. */
  counted: { count: 0, summation: 0, sumquantity: 0 } as Sums,
  /** A plus, where there may be more than was counted. */
  symbol: '',
  /** False while the search box is open. */
  searchHidden: true,
  /** The filter that the words in the search box make. */
  words: {} as Filter,
  /** The filter that the search form made at the last search. */
  sought: undefined as Filter | undefined,
  /** The text by which the user searches his friends. */
  soughtFriends: '',
  /** Stands in place of the add button. */
  caption: undefined as string | undefined,
  noData: '空空如也！',
  /** The friend whose row was last pressed long; his place changes with every message. */
  pressed: undefined as Doc | undefined,
  maxNum: 1e15, // the user can't choose such a quantity of an article
  /** The workbench's tiles are there, and so are their counts. */
  gridShow: false,
  angleShow: false,
  /** The card layout is being changed. */
  settingsShow: false,
})

export interface Sums {
  count: number
  summation: number
  sumquantity: number
  /** There is more than was summed. */
  isPart?: boolean
}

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

/** Whether the list shows the rights of a position, table by table. */
export const isMatrix = (list: List) => list.fa.opid === 'ListArrId'

export const isChecked = (row: Doc) => Number(row.check) === 1

export const tickedRows = ({ tbData, outOfSight }: List) => [...outOfSight, ...tbData].filter(isChecked)

/** The ticked rows while rows can be ticked, otherwise all that are shown. */
export const chosenRows = (list: List) => (isChecking(list.fa) ? tickedRows(list) : list.tbData)

/** The goods for which the user has entered a quantity. He may have typed something that is no number. */
export const countedRows = ({ tbData, outOfSight }: List) => [...outOfSight, ...tbData].filter(isCounted)

export const isCounted = ({ selectQuantity }: Doc) => Boolean(selectQuantity)

/** Strangers who are marked to become friends. */
export const followedRows = ({ fa, tbData, outOfSight }: List) =>
  fa.opid === 'ListAddId' ? [...outOfSight, ...tbData].filter(({ state }) => Number(state) === 1) : []

/** New records can be added unless the list is there for something else, or rows are being chosen. */
export const adds = (list: List) => list.caption === undefined && !isChecking(list.fa) && !countedRows(list).length

/** Has the page call an operation of its bar. */
export const askBar = (list: List, operation: string, payload: unknown = '') =>
  list.$emit('mainEvent', [-1, 'navbar', payload, operation])

export function setIcon(list: List, icon: string) {
  list.fa.config.rightIcon = icon
  askBar(list, 'activate')
}

/** Switches tools of the drawer on, where the page has them. */
export function showTools({ fa }: List, tools: Record<string, boolean>) {
  for (const [name, check] of Object.entries(tools)) if (fa.tool[name]) fa.tool[name].check = check
}

/** Does the work up to the first request that fails. That has told the user, and rejects with false. */
export async function untilFailure(work: () => Promise<unknown>) {
  try {
    await work()
  } catch (reason) {
    if (reason) throw reason
  }
}
