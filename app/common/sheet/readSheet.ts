import { DAY } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'

/** Spreadsheets count the days; this one is 1970-01-01. */
export const EPOCH_DAY = 25_569

/** The rows of a spreadsheet's first sheet below its headings, by these: texts and numbers, without empty cells. */
export async function readSheet(file: Blob): Promise<Doc[]> {
  const reader = await import('read-excel-file/browser')
  const [headings = [], ...rows] = await reader.readSheet(file)
  const named = headings.map((heading) => String(heading ?? '').trim())
  return rows.map((cells) =>
    Object.fromEntries(cells.flatMap((cell, at) => (cell === null ? [] : [[named[at], plain(cell)]]))),
  )
}

function plain(cell: unknown) {
  if (cell instanceof Date) return cell.getTime() / DAY + EPOCH_DAY
  // what is reckoned there has digits that its user has never seen
  return typeof cell === 'number' ? Number(cell.toPrecision(15)) : cell
}
