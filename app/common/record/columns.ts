/** The columns of a page's table, their titles and their ids. */
import type { PageData } from '#app/common/data/com.ts'

export { idsOf, titlesOf } from '#model/check/record.ts'

export const columnsOf = (fa: PageData) => fa.tb_options?.columns ?? []
