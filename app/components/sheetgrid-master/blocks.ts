/** Which cells of a spreadsheet page the user has selected, and cells as texts for clipboard, files and paper. */
import { checkLibrary } from '#model/check/index.ts'
import type { Column } from '#model/table.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { isFormula } from '#app/common/text/texts.ts'
import { textOf, valueOf } from '#app/fields/readings.ts'
import type { Block, GridOptions, Spot } from './grid.ts'

type Table = Pick<GridOptions, 'columns' | 'data'>

/** A touch on a row number (x is -1) selects the row, on a title (y is -1) the column, on the corner all cells. */
export function blockOf(from: Spot, to: Spot, { columns, data }: Table): Block {
  const span = (one: number, other: number, end: number) =>
    one < 0 ? [0, end - 1] : [Math.min(one, Math.max(other, 0)), Math.max(one, other)]
  const [x1, x2] = span(from.x, to.x, columns.length) as [number, number]
  const [y1, y2] = span(from.y, to.y, data.length) as [number, number]
  return { x1, y1, x2, y2 }
}

export const isCell = ({ x1, y1, x2, y2 }: Block) => x1 === x2 && y1 === y2
const isWide = ({ x1, x2 }: Block, { columns }: Table) => x1 === 0 && x2 === columns.length - 1
export const isRow = (block: Block, options: Table) => isWide(block, options) && block.y1 === block.y2
export const isEverything = (block: Block, options: Table) =>
  isWide(block, options) && block.y1 === 0 && block.y2 === options.data.length - 1

const columnLetters = (x: number) => checkLibrary.Convert26.run({ str: x + 1 }, undefined as never)
const addressOfCell = (x: number, y: number) => `${columnLetters(x)}${y + 1}`

export const addressOf = (block: Block) =>
  isCell(block)
    ? addressOfCell(block.x1, block.y1)
    : `${addressOfCell(block.x1, block.y1)}:${addressOfCell(block.x2, block.y2)}`

export const textsOf = (rows: Cells[], columns: Column[], x1 = 0, x2 = columns.length - 1) =>
  rows.map((row) => columns.slice(x1, x2 + 1).map((column, x) => textOf(row[x1 + x], column)))

/** The format by which spreadsheet programs exchange cells on the clipboard. */
export function asTable(texts: string[][]) {
  const text = texts.map((row) => row.map(quoted('\t')).join('\t')).join('\n')
  // A paste ignores a line break at the end of the text. Without the extra one here, an empty last row would be lost.
  return !text || text.endsWith('\n') ? `${text}\n` : text
}

export const asCsv = (texts: string[][]) =>
  texts.map((row) => row.map(escapeFormula).map(quoted(',')).join(',')).join('\r\n')

/** Spreadsheet programs would run a text that looks like a formula: the apostrophe prevents that. */
const escapeFormula = (text: string) => (isFormula(text) ? `'${text}` : text)

const quoted = (separator: string) => (text: string) =>
  text.includes(separator) || /["\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text

export function fromTable(text: string): string[][] {
  const rows: string[][] = [['']]
  for (const [piece, inQuotes] of text
    .replace(/\r?\n$/, '')
    .matchAll(/"((?:[^"]|"")*)"(?=[\t\r\n]|$)|\t|\r?\n|\r?[^\t\r\n]+|\r/g)) {
    if (/^\r?\n$/.test(piece)) rows.push([''])
    else if (piece === '\t') rows.at(-1)!.push('')
    else rows.at(-1)![rows.at(-1)!.length - 1] += inQuotes === undefined ? piece : inQuotes.replaceAll('""', '"')
  }
  return rows
}

/** Turns the texts of an imported file into values. No sheet offers the import yet. */
export const imported = (rows: Record<string, unknown>[], columns: Column[]) =>
  rows.map((row) =>
    Object.fromEntries(
      columns.map((column) => [column.title, valueOf(String(row[column.title] ?? '').trim(), column) ?? '']),
    ),
  )

export const hasFirstCell = (row: Cells) => row[0] !== '' && row[0] !== undefined
