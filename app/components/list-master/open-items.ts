/**
 * The user settles with a partner by ticking a total. This finds the open deliveries that are summed up in it.
 * If the user has searched the list, only deliveries that match the search are settled.
 */
import type { Doc } from '#model/request.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { requestOf } from './list.ts'
import type { List } from './list.ts'
import { takeOut } from './removal.ts'

export type OpenItems = ReturnType<typeof itemsBehind>

export function itemsBehind(list: List, total: Doc) {
  const { datar } = requestOf(list)!
  const { pageSize } = list.fa
  const { p_ids: openCount } = total
  const matchObj = { ...datar.matchObj, supplier_fid: total._id ?? null }
  const currentTotal = async (): Promise<Doc | undefined> => (await rowsOf({ ...datar, matchObj, page: 1 }))[0]
  return {
    /** By these values the app recognises a settlement that the user repeats because the server's answer got lost. */
    confirmed: [matchObj, total.dueAmount, openCount, total.endDate],

    /** The items of one settlement: at most as many as a page holds. */
    firstItems: () => rowsOf({ tbname: datar.tbname, matchObj, projectObj: { f_ids: 0 }, pageSize }),

    currentTotal,

    /** Shows the new total on the partner's card, or removes the card if nothing is open. Returns the new total. */
    async updateCard(settled?: Doc[]) {
      const isAllSettled = settled && settled.length < pageSize
      const remainingTotal = isAllSettled ? undefined : await currentTotal()
      const card = list.tbData.find(({ _id }) => _id === total._id)
      if (!remainingTotal) takeOut(list, total)
      else if (card) Object.assign(card, remainingTotal, { check: '0' })
      return remainingTotal && (card ?? remainingTotal)
    },
  }
}
