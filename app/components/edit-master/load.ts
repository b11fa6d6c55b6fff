/** Loads a stored record for its form, with its lines, and with the goods or other records that the lines name. */
import { toNumber } from '#model/amount.ts'
import { isRecord, worthOf } from '#model/posting.ts'
import type { Doc, Filter, Lookup } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { loadReferred } from '#app/common/record/referred.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { joinLines } from '#app/common/record/record.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { Editor } from './editor.ts'

/**
 * All fields except `f_ids`. The form also needs fields that have no column: it sends back `save_key`, by which the
 * server notices that a colleague has saved the record meanwhile.
 */
const EVERYTHING = { f_ids: 0 }

export async function loadRecord(fa: PageData, matchObj: Filter): Promise<Doc | undefined> {
  const hasLines = Boolean(fa.detail?.headArr)
  if (!hasLines) {
    const [record] = await rowsOf({ ...requestFor(fa, matchObj), pageSize: fa.pageSize })
    if (record) await loadReferred(fa, [record])
    return record
  }
  const lookArr = joins(fa)
  const [row] = await rowsOf({ ...requestFor(fa, matchObj), lookArr, proArr: lookArr.map(() => EVERYTHING) })
  return row && joinLines(row)
}

export const requestFor = (fa: PageData, matchObj: Filter) => ({
  tbname: fa.tbname,
  matchObj,
  projectObj: EVERYTHING,
  page: 1,
})

function joins({ detail }: PageData): Lookup[] {
  const quote = detail.quote?.tbname ? detail.quote : undefined
  return [
    { from: detail.tbname, localField: '_id', foreignField: 'sid', as: 'detail' },
    ...(quote ? [{ from: quote.tbname, localField: 'detail.productId', foreignField: '_id', as: 'quote' }] : []),
    ...(quote?.quote?.tbname
      ? [{ from: quote.quote.tbname, localField: 'quote.productId', foreignField: '_id', as: 'quote1' }]
      : []),
  ]
}

/**
 * On a line that settles a debt, shows what is owed now. The server refuses a receipt if a debt has changed since the
 * user saw it: he then opens the line, and corrects it.
 */
export async function updateDebt({ fa, myCol, untouched }: Pick<Editor, 'fa' | 'myCol' | 'untouched'>) {
  const { productId: debt } = myCol
  if (!fa.quote || !isRecord(debt) || worthOf(debt) === undefined) return
  const projectObj = { dueAmount: 1, amount: 1, rest: 1, used: 1 }
  const request = { tbname: fa.quote.tbname, matchObj: { _id: debt._id, ...ownerOf(fa) }, projectObj }
  const [current] = await rowsOf(request, { quiet: true })
  const amountsOf = (one: Doc) => [worthOf(one), one.rest].map(toNumber).join()
  if (!current || amountsOf(current) === amountsOf(debt)) return
  for (const { productId } of [myCol, untouched]) Object.assign(productId, current)
  toast('所选记录的金额有变动，请核对')
}
