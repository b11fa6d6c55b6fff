/** A list without a screen, for tests. */
import { vi } from 'vitest'
import type { Datar, Doc } from '#model/request.ts'
import { pageData } from '#app/common/page/page.ts'
import { Life } from '#app/kit/life.ts'
import type { TableData } from '#model/table.ts'
import { emptyList } from './list.ts'
import type { List } from './list.ts'

/**
 * `data` is laid over what pageData makes of the table, so a test can set or replace fields of fa
 * such as opid or sign.
 */
export const testList = (table: TableData, data: Doc = {}): List => ({
  ...emptyList(),
  fa: Object.assign(pageData(table), data),
  $life: new Life(),
  $page: {
    route: 'pages/x/List',
    options: {},
    scrollTo: vi.fn(),
    scrollTop: () => 0,
    pixelsBelow: () => 0,
    isFront: () => true,
    leave: async (go) => void (await go?.()),
    tellOpener: vi.fn(),
    endReload: vi.fn(),
  },
  $href: vi.fn(),
  $emit: vi.fn(),
})

/** Answers as the server does. A test may change the rows between two requests. */
export const serverWith = (rows: Doc[]) => (datar: Datar) => {
  const { page = 1, pageSize = 500 } = datar
  const found = rows.slice((page - 1) * pageSize, page * pageSize)
  if (datar.M_action === 'ChaXunCount') return { total: found.length, summation: 0, sumquantity: 0 }
  // Rows go out as copies, so ticks or quantities that a list writes into them do not reach
  // `rows`. An empty page is answered with false, not with an empty array.
  return found.length ? found.map((row) => ({ ...row })) : false
}
