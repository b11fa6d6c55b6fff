/** Loads a stored record for its form, with its lines, and with the goods or other records that the lines name. */
import type { Doc, Filter, Lookup } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { loadReferred } from '#app/common/record/referred.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { joinLines } from '#app/common/record/record.ts'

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
