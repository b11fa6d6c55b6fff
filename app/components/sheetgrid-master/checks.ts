/** Checks cells of a spreadsheet page after a change and before the save, by the rules of forms and column settings. */
import { ownerOf } from '#app/common/data/owner.ts'
import { isNumeric } from '#model/amount.ts'
import { checkNamed } from '#model/check/index.ts'
import { isBlank } from '#model/check/record.ts'
import { failed, passed } from '#model/check/result.ts'
import type { CheckResult } from '#model/check/result.ts'
import type { Datar, Doc } from '#model/request.ts'
import type { CheckCall, Column } from '#model/table.ts'
import { callByName, defaultsFor, runsOn } from '#app/common/check/byName.ts'
import { check } from '#app/common/check/index.ts'
import { storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { takesNumber } from '#app/fields/index.ts'
import { maxLengthOf } from '#app/fields/readings.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { Block } from './grid.ts'
import type { Step } from './history.ts'
import { delaySaving, isCellChanged, writeCells, recordOf } from './sheet.ts'
import type { Sheet } from './sheet.ts'

/** Checks a cell or, before the save, a whole row. Writes codes such as AA01 if column settings ask for them. */
export async function valueCheck(sheet: Sheet, block: Block, step?: Step): Promise<CheckResult> {
  const { x1, y1, x2, y2 } = block
  const { columns, data } = sheet.grid!.options
  const row = data[y1]!
  // A changed cell (`y1 === y2`) is compared with its whole column. Before the save, a row is compared only with the
  // rows above it. So of two rows with the same value, only the lower one is refused.
  const values = (x: number) =>
    (y1 === y2 ? data : data.slice(0, y1 + 1))
      .map((one) => one[x])
      .filter((value) => typeof value !== 'object' && !isBlank(value))
  const codeColumn = findCodeColumn(columns)
  let successes = ''
  let failures = ''

  if (x1 === x2 && x1 === codeColumn.from && !isBlank(row[x1]) && codeColumn.x > 0) {
    const { result, msg, data: code } = await makeCode(sheet, row, codeColumn)
    if (!result) {
      toast(`${columns[x1]!.title} ${msg}请检查！`)
      return failed(msg, '')
    }
    writeCells(sheet, row, { [columns[codeColumn.x]!.id]: code }, step)
    successes += ` ${codeColumn.x + 1}.${columns[codeColumn.x]!.title} ${msg}；`
  }

  for (const [x, column] of columns.entries()) {
    if (x < x1 || x > x2 || x === codeColumn.x) continue
    // in a column for numbers, a text that is no number is refused, even if the column names no check
    if (takesNumber(column) && !isBlank(row[x]) && !isNumeric(row[x])) failures += ` ${x}.${column.title} 请输入数字；`
    const designerChecks = column.valueCheck ?? []
    // if a column has a formula, the check ends here, and the row passes
    if (designerChecks.some((call) => call.includes('isCalculate(str'))) return passed('处理计算公式', '')
    for (const call of [...checksFor(row, x, column), ...designerChecks.flatMap(parseCheck)]) {
      const parameters = defaultsFor({ fa: sheet.fa, myCol: recordOf(sheet, row) }, x)
      // collects a column's values only for a check that reads them: collecting takes long
      const answer = await callByName(call, Object.defineProperty(parameters, 'findArray', { get: () => values(x) }))
      const piece = ` ${x}.${column.title} ${answer?.msg ?? ''}；`
      if (answer?.result !== false) successes += piece
      else {
        failures += piece
        if (codeColumn.x >= 0) writeCells(sheet, row, { [columns[codeColumn.x]!.id]: '' }, step)
      }
    }
  }
  if (!sheet.isPasting) calculate(sheet, block)
  return failures ? failed(failures, '') : passed(successes, '1')
}

/** Lets the page compute other cells from the changed ones. After a paste this function runs once for each column. */
export function calculate(sheet: Sheet, { x1, y1, x2, y2 }: Block) {
  delaySaving(sheet, sheet.calculateData?.(x1, y1, x2, y2, sheet.grid!))
}

/** The table's own checks, for changed values only. The server checks at the save whether a value exists already. */
function checksFor(row: Cells, x: number, column: Column): CheckCall[] {
  if (!isCellChanged(row, x)) return []
  const most = maxLengthOf(column, storedRows.get(row)?.cells[x])
  const isLong = most !== undefined && [...String(row[x] ?? '')].length > most
  const columnChecks = (column.funs ?? []).filter(({ name }) => name !== 'isNoRepeat' && runsOn(name, 'check', row[x]))
  return isLong ? [...columnChecks, { name: 'isLength', param: { maxLength: most } }] : columnChecks
}

const CALL = /^\s*(\w+)\s*\((.*)\)\s*$/s
const FILLED_BY_SHEET = ['str', 'findArray', 'fa', 'ind', 'myCol', 'tableArray', 'zuvEvt', 'datar']

/** For example "isNumRange(str, 1, 9)", as stored column settings may have it. Unknown names are ignored. */
function parseCheck(text: string): CheckCall[] {
  const [, name = '', list = ''] = CALL.exec(text) ?? []
  const isTyped = (word: string) => word !== '' && !FILLED_BY_SHEET.includes(word)
  const typed = list
    .split(',')
    .map((word) => word.trim())
    .filter(isTyped)
  const names = checkNamed(name)?.param.filter(isTyped)
  return names ? [{ name, param: Object.fromEntries(names.map((one: string, at: number) => [one, typed[at]])) }] : []
}

const codeRequest = ({ fa }: Sheet, { id }: Column): Datar => ({
  tbname: fa.tbname,
  matchObj: { [id]: '', ...ownerOf(fa) },
  projectObj: { _id: 1 },
  M_action: 'ChaXun',
})

/** A column for codes such as AA01, which the app makes from the text of another column. */
interface CodeColumn {
  x: number
  from: number
  len: string
}

function findCodeColumn(columns: Column[]): CodeColumn {
  const typeOf = (column: Column) => (column.valueType as Doc[] | undefined)?.[0]
  const x = columns.findIndex((column) => typeOf(column)?.name === '编码(AA01)')
  const [title, len] = typeOf(columns[x] ?? ({} as Column))?.funs?.[0]?.parameter ?? []
  return { x, from: title ? columns.findIndex((column) => column.title === title) : -1, len }
}

function makeCode(sheet: Sheet, row: Cells, { x, from, len }: CodeColumn): Promise<CheckResult> {
  const { columns, data } = sheet.grid!.options
  const otherCodes = data.filter((one) => one !== row).map((one) => one[x])
  return check.EngCodeNumber(
    columns[from]!.title,
    len,
    { datar: codeRequest(sheet, columns[x]!), list: [] },
    otherCodes,
    sheet.fa,
    recordOf(sheet, row),
  )
}
