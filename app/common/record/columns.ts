/** The columns of a page's table, their titles and their ids. */
import { placeOf } from '#app/tables.ts'
import type { PageData } from '#app/common/data/com.ts'

export { idsOf, titlesOf } from '#model/check/record.ts'

export const columnsOf = (fa: PageData) => fa.tb_options?.columns ?? []

/** What others move while it is shown here. The settings that a company has kept may be older than this word. */
export const movingField = (tbname: string): string | undefined =>
  placeOf(tbname)?.data.tb_options?.columns.find(({ moves }) => moves)?.id
