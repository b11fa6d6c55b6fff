import {
  advancesInWords,
  MOST_PAYMENTS_READ,
  openAdvances,
  SEEN_ADVANCES,
  settlingLinesOf,
  withoutSettled,
} from '#model/advances.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'

interface Advances {
  words: string
  /** The ids of the advances that the user was told of: the server does not name these again. */
  seen: Doc
}

/** Before the user settles with a partner, he is told what was paid in advance: no list of debts shows it. */
export async function advancesOf(payments: PageData, supplier_fid: unknown): Promise<Advances> {
  const projectObj = { type: 1, dueAmount: 1, register_date: 1 }
  const owner = ownerOf(payments)
  const matchObj = { supplier_fid, ...owner }
  const found = openAdvances(
    await rowsOf({ tbname: payments.tbname, matchObj, projectObj, pageSize: MOST_PAYMENTS_READ }),
  )
  const lines = { tbname: payments.detail.tbname, matchObj: { ...settlingLinesOf(found), ...owner } }
  const settlingLines = found.length ? await rowsOf({ ...lines, projectObj: { sid: 1, amount: 1 } }) : []
  const advances = withoutSettled(found, settlingLines)
  const words = advances.length ? advancesInWords(advances, payments.tb_options!.tbname) : ''
  return { words, seen: { [SEEN_ADVANCES]: advances.map(({ _id }) => _id) } }
}
