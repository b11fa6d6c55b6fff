/** The lines of a print job, cell by cell. */
import { TITLE } from '#model/cards.ts'
import type { Doc } from '#model/request.ts'
import { SOLD_KEY } from '#model/voucher.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { referredInWords } from '#app/common/record/describe.ts'
import { withoutPrivateColumns } from './outsiders.ts'
import { cellText } from '#app/common/text/texts.ts'

const columnsOf = (fa?: PageData): Column[] => fa?.tb_options?.columns ?? []
const isRecord = (value: unknown): value is Doc => typeof value === 'object' && value !== null

export function lineColumns(lines?: PageData): Column[] {
  const names: string[] | undefined = lines?.printColumns
  if (!names) return columnsOf(lines).filter(({ isPrint }) => isPrint)
  const printable = [...columnsOf(lines), ...columnsOf(lines?.quote)]
  return names.flatMap((name) => printable.find(({ id }) => id === name) ?? [])
}

export const recordColumns = (fa: PageData) =>
  withoutPrivateColumns(
    fa,
    columnsOf(fa).filter(({ isPrint, hidden }) => isPrint && !hidden),
  )

export const recordRow = (record: Doc, columns: Column[], fa: PageData): string[] =>
  columns.map((column) =>
    column.id === 'productId' ? referredInWords(record, fa) : cellText(record[column.id], column),
  )

/** The first row holds the titles. */
export function withoutEmptyColumns(table: string[][]): string[][] {
  const [, ...rows] = table
  const isFilled = (_: string, x: number) => !rows.length || rows.some((row) => !['', '0'].includes(row[x]!))
  return table.map((row) => row.filter(isFilled))
}

/** A delivery note begins with three columns that describe the goods. This function returns the columns after them. */
export const noteColumns = (lines?: PageData) =>
  lineColumns(lines).filter(({ id }) => !['name', 'size', 'productId'].includes(id))

export function noteRow(line: Doc, columns: Column[]): string[] {
  // A user who may not see the goods gets only their id. The name and size then come from the copy that the line holds.
  const goods = [line.productId, line[SOLD_KEY]].find(isRecord)
  const goodsName = goods ? [goods.name, goods.brand, goods.color].map((one) => one || '').join('') : line.name
  const what = [goodsName, (goods ?? line).size, goods?.height].map((one) => String(one || ''))
  return [...what, ...columns.map((column) => ownCell(line, column))]
}

/** Steel may be counted in sheets and paid by the ton. A printed line then shows the tons, from these fields. */
const convertedFields: Record<string, string> = { quantity: 'conQuantity', unitPrice: 'conUnitPrice', unit: 'conUnit' }

function ownCell(line: Doc, column: Column): string {
  const isConverted = Object.values(convertedFields).every((field) => line[field])
  const field = (isConverted && convertedFields[column.id]) || column.id
  return cellText(line[field], column)
}

export const printedRow = (line: Doc, columns: Column[], lines: PageData): string[] => {
  const referred = isRecord(line.productId) ? line.productId : undefined
  // a line of piece work names the line of a delivery, and that one names the goods
  const isDeeper = isRecord(referred?.productId)
  const [named, fa]: [Doc | undefined, PageData] = isDeeper
    ? [referred!.productId, lines.quote?.quote]
    : [referred, lines.quote]
  return columns.map((column) => {
    if (column.id === 'productId') return titleOf(named, fa)
    const text = named && nameAndSize[column.id]?.(named, columnsOf(fa))
    return text || (column.id in line ? ownCell(line, column) : cellText(referred?.[column.id], column))
  })
}

/**
 * The heading of a column. `productId` shows goods, vouchers or people: its heading is the name of the table from which
 * they come.
 */
export const headingOf = ({ id, title }: Column, lines?: PageData): string =>
  (id === 'productId' && lines?.quote?.tb_options?.tbname) || title

function titleOf(record: Doc = {}, fa?: PageData) {
  const field = fa?.tb_options?.listMode[TITLE]?.colname ?? ''
  return cellText(
    record[field],
    columnsOf(fa).find(({ id }) => id === field),
  )
}

type Name = (record: Doc, columns: Column[]) => string

/** People have a name of their own. Goods and vouchers get one that is put together from their first columns. */
const hasOwnName = (columns: Column[]) =>
  columns.some(({ id }) => id === 'name') && !columns.some(({ id }) => id === 'existCount')

const textsAt = (record: Doc, columns: Column[], ...places: number[]) =>
  places
    .flatMap((place) => columns[place] ?? [])
    .filter(({ hidden }) => !hidden)
    .map((column) => cellText(record[column.id], column))

const nameAndSize: Record<string, Name> = {
  name: (record, columns) => (hasOwnName(columns) ? record.name : textsAt(record, columns, 0, 1, 4).join('')),
  size: (record, columns) =>
    hasOwnName(columns) ? record.size : textsAt(record, columns, 2, 3).filter(Boolean).join('/'),
}
