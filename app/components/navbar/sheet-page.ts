/** Writes rows as a web page, which spreadsheet programs open as a workbook. */
import { isNumeric } from '#model/amount.ts'
import type { Row } from '#app/common/paper/export.ts'
import { escaped, isFormula } from '#app/common/text/texts.ts'

export interface Cell {
  content: unknown
  color: string
  type: 'text'
  width: string
  height: string
  fontSize: string
  textAlign: string
}

const head = { color: 'blue', fontSize: '16px', textAlign: 'center', height: '25px' }
const body = { color: 'black', fontSize: '14px', textAlign: 'left', height: '25px' }

export const arrToObj = (rows: Row[]): Cell[][] =>
  rows.map((row, at) =>
    row.map((content) => ({ content, type: 'text', ...(at ? body : head), width: `${widthOf(content)}px` })),
  )

const widthOf = (content: unknown) => Math.min(Math.max(15 * (textOf(content).length + 1), 60), 130)

const textOf = (content: unknown): string =>
  Array.isArray(content) ? content.map(textOf).join(',') : String(content ?? '')

export const sheetPage = (rows: Row[]) => `<html xmlns:o="urn:schemas-microsoft-com:office:office"
  xmlns:x="urn:schemas-microsoft-com:office:excel"
  xmlns="http://www.w3.org/TR/REC-html40">
<head><meta charset="UTF-8"><!--[if gte mso 9]><xml encoding="UTF-8"><x:ExcelWorkbook><x:ExcelWorksheets><x:ExcelWorksheet>
  <x:Name>sheet1</x:Name>
  <x:WorksheetOptions><x:DisplayGridlines/></x:WorksheetOptions>
</x:ExcelWorksheet></x:ExcelWorksheets></x:ExcelWorkbook></xml><![endif]--></head>
<body><table>
${arrToObj(rows).map(line).join('\n')}
</table></body>
</html>`

const line = (cells: Cell[]) => `<tr>${cells.map(cell).join('')}</tr>`

function cell({ content, width, height, color, fontSize, textAlign }: Cell) {
  const text = textOf(content)
  const staysText = typeof content !== 'number' && (isNumeric(text) || isMisread(text) || isFormula(text))
  const style = [
    `width:${width}`,
    `height:${height}`,
    `color:${color}`,
    `font-size:${fontSize}`,
    `text-align:${textAlign}`,
    ...(staysText ? ["mso-number-format:'\\@'"] : []),
  ].join(';')
  // `mso-number-format` tells Excel that the cell is a text, `sdnum` tells LibreOffice
  return `<td style="${style}"${staysText ? ' sdnum="0;0;@"' : ''} colspan="1" rowspan="1">${escaped(text)}</td>`
}

/**
 * Spreadsheet programs drop zeros of "007" and digits of a long account number, and read the size "10-12-5" as a date.
 * A real date, such as "2026-03-05", stays one: the user may want to sort by it.
 */
const isMisread = (text: string) => /^0\d+$|^\+?\d{12,}$|^(?!\d{4}-\d\d-\d\d$)\d+([-/]\d+)+$|^\d+e\d+$/i.test(text)
