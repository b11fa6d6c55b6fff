/** The open items behind the total of a counterparty: those that the list's filter finds, a search included. */
import type { Doc } from '#model/request.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { requestOf } from './list.ts'
import type { List } from './list.ts'
import { takeOut } from './removal.ts'

export type OpenItems = ReturnType<typeof itemsBehind>

export function itemsBehind(list: List, total: Doc) {
  const { datar } = requestOf(list)!
  const { pageSize } = list.fa
  const matchObj = { ...datar.matchObj, supplier_fid: total._id ?? null }
  /** The total as it is by now. */
  const all = async (): Promise<Doc | undefined> => (await rowsOf({ ...datar, matchObj, page: 1 }))[0]
  return {
    /** By this a total is known again whose settlement got no answer. With an item more or less it is another one. */
    seen: [matchObj, total.dueAmount, total.p_ids, total.endDate],

    /** As many as are settled at a time. */
    find: () => rowsOf({ tbname: datar.tbname, matchObj, projectObj: { f_ids: 0 }, pageSize }),

    all,

    /** Shows what is left on the card, without its tick. Resolves the total, or undefined when nothing is left. */
    async updateCard(settled?: Doc[]) {
      const left = settled && settled.length < pageSize ? undefined : await all()
      const card = list.tbData.find(({ _id }) => _id === total._id)
      if (!left) takeOut(list, total)
      else if (card) Object.assign(card, left, { check: '0' })
      return left && (card ?? left)
    },
  }
}
