/** The columns of a page's table, their titles and their ids. */
import type { PageData } from '#app/common/data/com.ts'

export const columnsOf = (fa: PageData) => fa.tb_options?.columns ?? []
export const titlesOf = (fa: PageData) => (fa.headArr ? fa.headArr[0] : [])
export const idsOf = (fa: PageData) => (fa.headArr ? fa.headArr[1] : [])
