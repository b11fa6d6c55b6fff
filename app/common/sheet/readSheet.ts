import { DAY } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'

/** Spreadsheets count the days; this one is 1970-01-01. */
export const EPOCH_DAY = 25_569

export interface Table {
  /** Below the headings, by these: texts and numbers, without empty cells. */
  rows: Doc[]
  /** What the file's other sheets are called, where there is something on them. */
  others: string[]
}

/** The first sheet of a spreadsheet. */
export async function readSheet(file: Blob): Promise<Table> {
  const reader = await import('read-excel-file/browser')
  // one that cannot be read among the others is no matter of the first
  const sheets = await reader.default(file).catch(async () => [{ sheet: '', data: await reader.readSheet(file) }])
  const [headings = [], ...lines] = sheets[0]?.data ?? []
  const named = headings.map((heading) => String(heading ?? '').trim())
  const rows = lines.map((cells) =>
    Object.fromEntries(cells.flatMap((cell, at) => (cell === null ? [] : [[named[at], plain(cell)]]))),
  )
  const others = sheets.slice(1).filter(({ data }) => data.length)
  return { rows, others: others.map(({ sheet }) => sheet) }
}

function plain(cell: unknown) {
  if (cell instanceof Date) return cell.getTime() / DAY + EPOCH_DAY
  // what is reckoned there has digits that its user has never seen
  return typeof cell === 'number' ? Number(cell.toPrecision(15)) : cell
}
