/** The open items that the total of a counterparty counts: those that the list's own filter finds, a search included. */
import { sum, toNumber } from '#model/amount.ts'
import { leftOf } from '#model/open.ts'
import type { Doc } from '#model/request.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { requestOf } from './list.ts'
import type { List } from './list.ts'
import { takeOut } from './removal.ts'

export function itemsBehind(list: List, total: Doc) {
  const { datar } = requestOf(list)!
  const { pageSize } = list.fa
  const matchObj = { ...datar.matchObj, supplier_fid: total._id ?? null }
  const totalNow = async () => (await rowsOf({ ...datar, matchObj, page: 1 }))[0]
  return {
    /** What the user says yes to: the total, of what the list has looked for. The same sum of another day is another one. */
    seen: [matchObj, total.dueAmount, total.p_ids, total.endDate],

    /** As many as are settled at a time. */
    find: () => rowsOf({ tbname: datar.tbname, matchObj, projectObj: { f_ids: 0 }, pageSize }),

    /** Whether all that is open is what the user has seen. It is asked after the items: what comes later is not among them. */
    async areAsShown(items: Doc[]) {
      const due =
        items.length < pageSize ? sum(...items.map((item) => leftOf(item, 'dueAmount'))) : (await totalNow())?.dueAmount
      return toNumber(due) === toNumber(total.dueAmount)
    },

    /** The card says what is left, without the tick that was meant for what it said before. */
    async showTrue(settled?: Doc[]) {
      const left = settled && settled.length < pageSize ? undefined : await totalNow()
      const card = list.tbData.find(({ _id }) => _id === total._id)
      if (!left) takeOut(list, total)
      else if (card) Object.assign(card, left, { check: '0' })
    },
  }
}
