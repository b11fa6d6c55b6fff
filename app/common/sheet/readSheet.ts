import { isNumeric } from '#model/amount.ts'
import { chinaTime, DAY } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'

/** Spreadsheets count the days; this one is 1970-01-01. */
const EPOCH_DAY = 25_569

/** The moment that a spreadsheet means by its number of days, as a clock in China shows it. */
export const timeOfDays = (days: number) => Math.round(chinaTime(1970, 1) + (days - EPOCH_DAY) * DAY)

/** For each field the headings that its column may have in a file; if a file has several of them, the first counts. */
export type Titles = Record<string, string[]>

export interface Table {
  /** The rows below the headings. Each value is called by its field, or by its heading if that stands for none. */
  rows: Doc[]
  /** What the file's other sheets are called, where there is something on them. */
  others: string[]
}

/** The headings are looked for in so many first rows: punching machines write a title and the month above them. */
const HEAD = 10

/**
 * Reads the first sheet of a file that the user imports: a spreadsheet, or a web page with a table, which this app and
 * others write in place of one. If the file can't be read, the error tells the user why.
 */
export async function readSheet(file: Blob, titles: Titles = {}): Promise<Table> {
  // a file in the cloud may not have reached the phone
  const beginning = await file.slice(0, 100).text().catch(unreadable)
  if (/^\s*</.test(beginning)) return { rows: rowsBelow(cellsOf(await file.text()), titles), others: [] }
  const reader = await import('read-excel-file/browser').catch(() => refuse('加载失败，请检查网络！'))
  // perhaps only a later sheet can't be read: try the first one alone
  const sheets = await reader
    .default(file)
    .catch(async () => [{ sheet: '', data: await reader.readSheet(file) }])
    .catch(unreadable)
  const others = sheets.slice(1).filter(({ data }) => data.length)
  return { rows: rowsBelow(sheets[0]?.data ?? [], titles), others: others.map(({ sheet }) => sheet) }
}

function refuse(reason: string): never {
  throw new Error(reason)
}

const unreadable = () => refuse('无法读取，请选择 xlsx 格式的文件')

/**
 * The headings are the first row in which several fields have their title, else the first one. What stands above them
 * is empty here, so that a row is found by its place in the sheet.
 */
export function rowsBelow(data: readonly (readonly unknown[])[], titles: Titles): Doc[] {
  const heads = data.slice(0, HEAD).map((row) => fieldsIn(row, titles))
  const at = Math.max(
    heads.findIndex(({ known }) => known > 1),
    0,
  )
  return data
    .slice(1)
    .map((cells, above) =>
      above < at
        ? {}
        : Object.fromEntries(
            cells.flatMap((cell, place) => (cell === null ? [] : [[heads[at]!.fields[place], plain(cell)]])),
          ),
    )
}

/** The cells of a web page's table. Those marked as texts stay texts, however much they look like numbers. */
function cellsOf(page: string): unknown[][] {
  const rows = [...new DOMParser().parseFromString(page, 'text/html').querySelectorAll('tr')]
  return rows.map(({ cells }) =>
    [...cells].map((cell) => {
      const text = cell.textContent.trim()
      const isText = cell.getAttribute('style')?.includes('mso-number-format') || !isNumeric(text)
      return text === '' ? null : isText ? text : Number(text)
    }),
  )
}

function fieldsIn(row: readonly unknown[], titles: Titles) {
  const headings = row.map((cell) => String(cell ?? '').trim())
  const places = Object.entries(titles).map(([field, names]) => {
    const title = names.find((name) => headings.includes(name))
    return [title === undefined ? -1 : headings.indexOf(title), field] as const
  })
  const fields = new Map(places.filter(([place]) => place >= 0))
  return { known: fields.size, fields: headings.map((heading, place) => fields.get(place) ?? heading) }
}

function plain(cell: unknown) {
  if (cell instanceof Date) return cell.getTime() / DAY + EPOCH_DAY
  // results of formulas end in digits that the user has never seen
  return typeof cell === 'number' ? Number(cell.toPrecision(15)) : cell
}
