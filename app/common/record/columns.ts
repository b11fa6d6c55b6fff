/** The columns of a page's table, their titles and their ids. */
import { idsOf } from '#model/check/record.ts'
import type { PageData } from '#app/common/data/com.ts'

export { idsOf, titlesOf } from '#model/check/record.ts'

export const columnsOf = (fa: PageData) => fa.tb_options?.columns ?? []

/** The id of the column that holds the records' names. */
export const nameOf = (fa: PageData): string => fa.calledBy ?? idsOf(fa)[0]!
