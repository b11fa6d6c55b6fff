import { aheadIn, LAST_PAYMENTS, SEEN_AHEAD, tellAhead } from '#model/ahead.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'

export interface Ahead {
  /** For the question before a settlement; empty when there is nothing. */
  words: string
  /** What the settlement says of it. */
  seen: Doc
}

/** What a partner has paid ahead since the last settlement with him, which no list of debts shows. */
export async function aheadOf(fa: PageData, supplier_fid: unknown): Promise<Ahead> {
  const projectObj = { type: 1, dueAmount: 1, register_date: 1 }
  const matchObj = { supplier_fid, ...ownerOf(fa) }
  const ahead = aheadIn(await rowsOf({ tbname: fa.tbname, matchObj, projectObj, pageSize: LAST_PAYMENTS }))
  const words = ahead.length ? tellAhead(ahead, fa.tb_options!.tbname) : ''
  return { words, seen: { [SEEN_AHEAD]: ahead.map(({ _id }) => _id) } }
}
