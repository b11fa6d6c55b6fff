/** Finds the record that another record names, for example the goods of a line. */
import { cardColumn } from '#model/cards.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { pageDataOf } from '#app/common/page/page.ts'
import { rowsOf } from '#app/common/request/request.ts'

export interface Referred {
  record: Doc
  page: PageData
}

/**
 * An application for approval refers to a record in another table, such as a worker's leave or loan. Returns the field
 * that holds the name of that table. Only applications have such a field.
 */
const namingField = (fa: PageData) => cardColumn(fa.tb_options?.columns ?? [], 'cardObj')?.cardTbnameIn

/** Returns for example the goods of a line. `productId` is that record itself, but in an application only its id. */
export function referredBy(fa: PageData, productId: any): Referred | undefined {
  if (namingField(fa)) return fa.referred?.[productId]
  return productId && typeof productId === 'object' ? { record: productId, page: fa.quote } : undefined
}

/** Loads the records that applications name, since the server does not send them along. */
export async function loadReferred(fa: PageData, rows: Doc[]) {
  const field = namingField(fa)
  if (!field || da.share) return
  const loadedRecords: Record<string, Referred> = (fa.referred ??= {})
  const fetch = async (tbname: string) => {
    const page = pageDataOf(tbname)
    if (!page) return
    const ids = rows.filter((row) => row[field] === tbname).map((row) => row.productId)
    const matchObj = { _id: { $in: ids }, ...ownerOf({ mainID: page.mainID, gid: fa.gid }) }
    for (const record of await rowsOf({ tbname, matchObj, projectObj: { f_ids: 0 } })) {
      loadedRecords[record._id] = { record, page }
    }
  }
  // If a request fails, the app has already shown the user an error. The applications then appear without the records
  // to which they refer.
  await Promise.allSettled([...new Set(rows.map((row) => row[field]))].map(fetch))
}
