import { isNumeric } from '#model/amount.ts'
import { chinaTime, DAY } from '#model/clock.ts'
import { timeOf } from '#model/dates.ts'
import type { Doc } from '#model/request.ts'

/** Spreadsheets store a date as a number of days: this one is 1970-01-01. */
const EPOCH_DAY = 25_569

/** From 2000 to 2050. A number outside is no date: 75812 may mean 7:58:12. */
const [FIRST_DAY, LAST_DAY] = [36_526, 54_789]

/** The date of a spreadsheet as a time in China. Some lists write the day as 20261203. Other numbers become NaN. */
export function timeOfDays(days: number): number {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)$/.exec(String(days)) ?? []
  if (year) return timeOf(`${year}-${month}-${day} 0:00`)
  return days >= FIRST_DAY && days < LAST_DAY ? Math.round(chinaTime(1970, 1) + (days - EPOCH_DAY) * DAY) : NaN
}

/** For each field the headings that its column may have in a file, the preferred one first. */
export type Titles = Record<string, string[]>

interface Table {
  /** The rows below the headings. A value is named by its field, or by its heading when no field has that title. */
  rows: Doc[]
  /** The names of the other sheets that hold something: the user is told that they were not read. */
  unreadSheets: string[]
}

/** Attendance machines write a title and the month above the headings. */
const ROWS_SEARCHED_FOR_HEADINGS = 10

/** Reads a user's file of punches or of goods: a spreadsheet, or a web page as this app exports it. */
export async function readSheet(file: Blob, titles: Titles = {}): Promise<Table> {
  // a file from a cloud drive may not be on the phone yet
  const beginning = await file.slice(0, 1000).text().catch(unreadable)
  if (/^\s*</.test(beginning)) {
    const cells = cellsOf(await decoded(file, beginning).catch(unreadable))
    // some programs write spreadsheets as XML, without any `<tr>`
    return cells.length ? { rows: rowsBelow(cells, titles), unreadSheets: [] } : unreadable()
  }
  const reader = await import('read-excel-file/browser').catch(() => refuse('加载失败，请检查网络！'))
  // if a later sheet is damaged, the first one is read alone
  const sheets = await reader
    .default(file)
    .catch(async () => [{ sheet: '', data: await reader.readSheet(file) }])
    .catch(unreadable)
  const unreadSheets = sheets.slice(1).filter(({ data }) => data.length)
  return { rows: rowsBelow(sheets[0]?.data ?? [], titles), unreadSheets: unreadSheets.map(({ sheet }) => sheet) }
}

/** Excel saves Chinese pages in GB2312, and names this encoding at their beginning. Other programs may not name it. */
async function decoded(page: Blob, beginning: string): Promise<string> {
  const content = await page.arrayBuffer()
  const [, encoding] = /charset=["']?([\w-]+)/i.exec(beginning) ?? []
  if (encoding) return new TextDecoder(encoding).decode(content)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(content)
  } catch {
    return new TextDecoder('gb18030').decode(content)
  }
}

function refuse(reason: string): never {
  throw new Error(reason)
}

const unreadable = () => refuse('无法读取，请选择 xlsx 格式的文件')

/**
 * The headings are the first row that names several fields. Each row above them gives an empty record. So the place of
 * a record still tells the number of its row in the file, for messages to the user.
 */
export function rowsBelow(data: readonly (readonly unknown[])[], titles: Titles): Doc[] {
  const heads = data.slice(0, ROWS_SEARCHED_FOR_HEADINGS).map((row) => fieldsIn(row, titles))
  const headRow = Math.max(
    heads.findIndex(({ fieldCount }) => fieldCount > 1),
    0,
  )
  const recordOf = (cells: readonly unknown[]): Doc =>
    Object.fromEntries(
      cells.flatMap((cell, place) => (cell === null ? [] : [[heads[headRow]!.fields[place], plain(cell)]])),
    )
  return data.map((cells, row) => (row > headRow ? recordOf(cells) : {})).slice(1)
}

/**
 * A merged cell becomes a value with empty places around it, as in a spreadsheet. When Excel saves a web page, it merges
 * empty cells that lie side by side.
 */
function cellsOf(page: string): unknown[][] {
  const rows = [...new DOMParser().parseFromString(page, 'text/html').querySelectorAll('tr')]
  const table = rows.map((): unknown[] => [])
  for (const [y, { cells }] of rows.entries())
    for (const cell of cells) {
      const x = [...table[y]!, undefined].indexOf(undefined)
      for (const row of table.slice(y, y + cell.rowSpan)) for (let at = 0; at < cell.colSpan; at++) row[x + at] = null
      table[y]![x] = valueOf(cell)
    }
  return table
}

/** A cell stays a text if it is marked as one, for example a telephone number. So does 007, which would lose its zeros. */
function valueOf(cell: HTMLTableCellElement) {
  const text = cell.textContent.trim()
  const isMarked = cell.getAttribute('style')?.includes('mso-number-format')
  const isNumber = !isMarked && isNumeric(text) && String(Number(text)) === text
  return text === '' ? null : isNumber ? Number(text) : text
}

function fieldsIn(row: readonly unknown[], titles: Titles) {
  // users write 姓 名 so that short headings look as wide as long ones
  const headings = row.map((cell) => String(cell ?? '').replace(/\s/g, ''))
  const places = Object.entries(titles).map(([field, names]) => {
    const title = names.find((name) => headings.includes(name))
    return [title === undefined ? -1 : headings.indexOf(title), field] as const
  })
  const fields = new Map(places.filter(([place]) => place >= 0))
  return { fieldCount: fields.size, fields: headings.map((heading, place) => fields.get(place) ?? heading) }
}

function plain(cell: unknown) {
  if (cell instanceof Date) return cell.getTime() / DAY + EPOCH_DAY
  // the result of a formula may end in digits that the user has never seen, as in 0.30000000000000004
  return typeof cell === 'number' ? Number(cell.toPrecision(15)) : cell
}
