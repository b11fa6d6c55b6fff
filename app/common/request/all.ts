import type { Datar, Doc } from '#model/request.ts'
import { rowsOf } from './request.ts'

const PAGE_SIZE = 500

/** Loads all records that a query finds, page by page. */
export async function allRows(query: Partial<Datar> & { tbname: string }): Promise<Doc[]> {
  const all: Doc[] = []
  for (let page = 1, last = PAGE_SIZE; last === PAGE_SIZE; page++) {
    const rows = await rowsOf({ ...query, page, pageSize: PAGE_SIZE })
    all.push(...rows)
    last = rows.length
  }
  return all
}
