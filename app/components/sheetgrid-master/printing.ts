/** The user prints a spreadsheet page, or saves it as a file. */
import { now } from '#model/clock.ts'
import type { Column } from '#model/table.ts'
import { da } from '#app/common/data/da.ts'
import { exportedColumns } from '#app/common/paper/export.ts'
import { signature } from '#app/common/paper/outsiders.ts'
import { zuvData } from '#app/common/request/request.ts'
import { storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { numberIn } from '#app/common/text/texts.ts'
import { textOf } from '#app/fields/readings.ts'
import { hasFirstCell, textsOf } from './blocks.ts'
import type { GridOptions } from './grid.ts'
import type { Sheet } from './sheet.ts'
import { fetchMissing } from './unloaded.ts'

/** These signs separate the parts of a print job: in texts, similar ones replace them. */
const similarSigns: Record<string, string> = { '#': '＃', ';': '；', '@': '＠' }
const escapeSigns = (text: string) => text.replace(/[#;@]/g, (sign) => similarSigns[sign]!)

/** A stored record may lack its first field. Files include such rows; the printed sheet leaves them out. */
const rowsInUse = (data: Cells[]) => data.filter((row) => hasFirstCell(row) || storedRows.has(row))

/** Returns a row of titles, and below it the rows in use and `unloadedRows`. Hidden columns are included. */
export function tableOf({ columns, data }: GridOptions, unloadedRows: Cells[] = []): string[][] {
  return [columns.map(({ title }) => title), ...textsOf([...rowsInUse(data), ...unloadedRows], columns)]
}

/** The rows of an exported file, with the same columns as the export of a list. */
export function fileOf({ fa, grid }: Sheet, unloadedRows: Cells[] = []): unknown[][] {
  const { columns, data } = grid!.options
  const fileColumns = exportedColumns(fa).map((column) => ({
    column,
    x: columns.findIndex(({ id }) => id === column.id),
  }))
  const cell = (row: Cells, column: Column, x: number) =>
    numberIn(textOf(x < 0 ? storedRows.get(row)?.record[column.id] : row[x], column), column)
  const rows = [...rowsInUse(data), ...unloadedRows].map((row) =>
    fileColumns.map(({ column, x }) => cell(row, column, x)),
  )
  return [fileColumns.map(({ column }) => column.title), ...rows]
}

export async function TBprint(sheet: Sheet): Promise<string | false> {
  const { fa, grid } = sheet
  const unloadedRows = await fetchMissing(sheet)
  if (!unloadedRows) return false
  const [titles, ...rows] = tableOf(grid!.options, unloadedRows)
  const lines = [titles!, ...rows.filter(([first]) => first)].map((cells) => cells.map(escapeSigns).join(';'))
  const empty = (...fields: string[]) => Object.fromEntries(fields.map((field) => [field, '']))
  const contentObj = {
    printContent: [escapeSigns(fa.tb_options!.tbname), escapeSigns(signature()), '', lines.join('@')].join('#'),
    ...empty('port', 'terminalIP', 'printCount', 'terminal'),
    uid: da.userInfo._id,
    ...empty('result', 'images', 'files', 'remark'),
    register_date: now(),
    up_time: '',
    gid: fa.optionid,
    ...empty('sid', 'lid', 'f_ids', 'vis_d', 'a_ids', 'p_ids', 'register_ip'),
  }
  const stored = await zuvData({ datar: { tbname: 'T_print', M_action: 'TianJia', contentObj } }).catch(() => null)
  return stored?.id ?? false
}
