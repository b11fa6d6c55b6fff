/** The sheet on paper and in a file. */
import { now } from '#model/clock.ts'
import type { Column } from '#model/table.ts'
import { da } from '#app/common/data/da.ts'
import { exportedColumns } from '#app/common/paper/export.ts'
import { signature } from '#app/common/paper/outsiders.ts'
import { zuvData } from '#app/common/request/request.ts'
import { stored } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { numberIn } from '#app/common/text/texts.ts'
import { textOf } from '#app/fields/readings.ts'
import { isFilled, textsOf } from './blocks.ts'
import type { GridOptions } from './grid.ts'
import type { Sheet } from './sheet.ts'
import { fetchMissing } from './unloaded.ts'

/** These signs separate the pieces of a print job; in texts their wide forms replace them. */
const wide: Record<string, string> = { '#': '＃', ';': '；', '@': '＠' }
const piece = (text: string) => text.replace(/[#;@]/g, (sign) => wide[sign]!)

/** The rows that hold something; a stored record may lack its first field. */
const used = (data: Cells[]) => data.filter((row) => isFilled(row) || stored.has(row))

/** Titles first, then the rows in use and the `rest` that the sheet has not loaded, each cell as the sheet shows it. */
export function tableOf({ columns, data }: GridOptions, rest: Cells[] = []): string[][] {
  return [columns.map(({ title }) => title), ...textsOf([...used(data), ...rest], columns)]
}

/** The same for a file, with the columns that the export of a list has. */
export function fileOf({ fa, grid }: Sheet, rest: Cells[] = []): unknown[][] {
  const { columns, data } = grid!.options
  const wanted = exportedColumns(fa).map((column) => ({ column, x: columns.findIndex(({ id }) => id === column.id) }))
  const cell = (row: Cells, column: Column, x: number) =>
    numberIn(textOf(x < 0 ? stored.get(row)?.record[column.id] : row[x], column), column)
  const rows = [...used(data), ...rest].map((row) => wanted.map(({ column, x }) => cell(row, column, x)))
  return [wanted.map(({ column }) => column.title), ...rows]
}

/** Resolves the job's id; false when it could not be stored. */
export async function TBprint(sheet: Sheet): Promise<string | false> {
  const { fa, grid } = sheet
  const rest = await fetchMissing(sheet)
  if (!rest) return false
  const [titles, ...rows] = tableOf(grid!.options, rest)
  const lines = [titles!, ...rows.filter(([first]) => first)].map((cells) => cells.map(piece).join(';'))
  const empty = (...fields: string[]) => Object.fromEntries(fields.map((field) => [field, '']))
  const contentObj = {
    printContent: [piece(fa.tb_options!.tbname), piece(signature()), '', lines.join('@')].join('#'),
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
