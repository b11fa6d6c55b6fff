/** Turns the records of a list, or the one on a form, into the rows of a file that the user exports. */
import type { Doc, Projection } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { calledOf, SOLD_KEY } from '#model/voucher.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import type { PageData } from '#app/common/data/com.ts'
import { isWithheld, recordFilter } from '#app/common/page/rights.ts'
import { GONE } from '#app/common/request/failure.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { cardRows, showsSums } from './sums.ts'
import { withoutPrivateColumns } from './outsiders.ts'
import { cellOf, numberIn } from '#app/common/text/texts.ts'

export type Row = unknown[]

/** These fields hold other records, and get no column themselves. `setExcelOut` adds the columns of those records. */
const RECORDS = ['detail', 'quote', 'productId']

const CREATED: Column = { id: 'register_date', title: '创建时间', type: 'calendar' }

const printedColumns = (fa?: PageData, besides: string[] = []): Column[] =>
  (fa?.tb_options?.columns ?? []).filter(
    (column) =>
      (column.isPrint || (!column.hidden && besides.includes(column.id))) &&
      !RECORDS.includes(column.id) &&
      !isWithheld(fa!, column),
  )

const ownColumns = (fa: PageData) => printedColumns(fa, fa.exportsToo)

/** Titles of columns that a shared link never shows, such as purchase prices: the user is warned that his file has them. */
export const internalTitles = (
  { exportsToo = [], hiddenFromVisitors = [], tb_options }: PageData,
  [titles = []]: Row[],
) =>
  (tb_options?.columns ?? [])
    .filter(({ id, title }) => exportsToo.includes(id) && hiddenFromVisitors.includes(id) && titles.includes(title))
    .map(({ title }) => title)

/** The time at which each record was entered is always among the exported columns. */
export function exportedColumns(fa: PageData, columns = ownColumns(fa)): Column[] {
  const titled = columns.map((column) => (column.id === CREATED.id ? { ...column, title: CREATED.title } : column))
  return titled.some(({ id }) => id === CREATED.id) ? titled : [...titled, CREATED]
}

/**
 * Loads the records anew, unless they are sums. Returns the titles, then one row for each line of a record, or a single
 * row if the record has no lines. False if colleagues have deleted all the records.
 */
export async function setExcelOut(records: Doc[], fa: PageData): Promise<Row[] | false> {
  if (showsSums(fa)) return cardRows(records, fa, numberIn)
  const main = exportedColumns(fa, withoutPrivateColumns(fa, ownColumns(fa)))
  const referred = fa.detail?.quote?.tbname
    ? withoutPrivateColumns(fa.detail.quote, printedColumns(fa.detail.quote), fa.detail.exportsToo)
    : []
  // the lines of expense claims refer to no other records, and are not exported
  const lines = referred.length ? printedColumns(fa.detail) : []

  const found = await waitFor(rowsOf(requestFor(records, fa, fieldsOf(main), lines)), '正在导出')
  if (!found.length) {
    toast(GONE)
    return false
  }
  const rows = found.flatMap((record) => {
    const own = cells(record, main)
    if (!lines.length || !record.detail?.length) return [own]
    return record.detail.map((line: Doc) => {
      return [...own, ...cells(namedBy(line, record.quote), referred), ...cells(line, lines)]
    })
  })
  return [[...main, ...referred, ...lines].map(({ title }) => title), ...rows]
}

/** The record to which a line refers. An article has the name that it had when it was sold or bought. */
function namedBy({ productId, [SOLD_KEY]: sold }: Doc, quote: Doc[] = []): Doc {
  const named = quote.find(({ _id }) => _id === productId)
  // piece work refers to the line of a delivery: the file shows the name of the article on that line
  return { ...named, ...(named?.[SOLD_KEY] && calledOf(named[SOLD_KEY])), ...sold }
}

const fieldsOf = (columns: Column[]): Projection => Object.fromEntries(columns.map(({ id }) => [id, 1]))

const cells = (record: Doc | undefined, columns: Column[]): Row =>
  columns.map((column) => numberIn(cellOf(record?.[column.id], column), column))

function requestFor(records: Doc[], fa: PageData, fields: Projection, lines: Column[]) {
  const matchObj = recordFilter(fa, { $in: records.map(({ _id }) => _id) })
  if (!lines.length) return { tbname: fa.tbname, matchObj, projectObj: fields }
  const { tbname, quote } = fa.detail
  if (quote.quote?.tbname) console.warn('三级以上细表暂未处理')
  return {
    tbname: fa.tbname,
    matchObj,
    lookArr: [
      { from: tbname, localField: '_id', foreignField: 'sid', as: 'detail' },
      { from: quote.tbname, localField: 'detail.productId', foreignField: '_id', as: 'quote' },
    ],
    proArr: [
      { ...fields, detail: 1 },
      { ...fields, detail: { ...fieldsOf(lines), productId: 1, [SOLD_KEY]: 1 }, quote: '$quote' },
    ],
  }
}
