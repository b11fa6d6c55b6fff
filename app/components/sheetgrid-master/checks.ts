/** The checks that columns of a sheet name in `valueCheck`, and the codes that follow from another column. */
import { ownerOf } from '#app/common/data/owner.ts'
import { isNumeric } from '#model/amount.ts'
import { checkNamed } from '#model/check/index.ts'
import { isBlank } from '#model/check/record.ts'
import type { Vocabulary } from '#model/check/record.ts'
import { failed, passed } from '#model/check/result.ts'
import type { CheckResult } from '#model/check/result.ts'
import type { Datar, Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { check, surroundings } from '#app/common/check/index.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { fieldOf } from '#app/fields/index.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { Block } from './grid.ts'
import type { Step } from './history.ts'
import { put, recordOf, untilSettled } from './sheet.ts'
import type { Sheet } from './sheet.ts'

/** Checks a block: one cell, or a row down to the last one. Codes are written on the way. */
export async function valueCheck(sheet: Sheet, block: Block, step?: Step): Promise<CheckResult> {
  const { x1, y1, x2, y2 } = block
  const { columns, data } = sheet.grid!.options
  const row = data[y1]!
  const rows = y1 === y2 ? data : data.slice(0, y1 + 1)
  const coded = codeColumn(columns)
  let told = ''
  let failures = ''

  if (x1 === x2 && x1 === coded.from && !isBlank(row[x1]) && coded.x > 0) {
    const { result, msg, data: code } = await makeCode(sheet, row, coded)
    if (!result) {
      toast(`${columns[x1]!.title} ${msg}请检查！`)
      return failed(msg, '')
    }
    put(sheet, row, { [columns[coded.x]!.id]: code }, step)
    told += ` ${coded.x + 1}.${columns[coded.x]!.title} ${msg}；`
  }

  for (const [x, column] of columns.entries()) {
    if (x < x1 || x > x2 || x === coded.x) continue
    // a field for numbers holds numbers, also where nobody has set a check
    if (fieldOf(column.type).numeric && !isBlank(row[x]) && !isNumeric(row[x]))
      failures += ` ${x}.${column.title} 请输入数字；`
    for (const call of (column.valueCheck ?? []) as string[]) {
      if (call.includes('isCalculate(str')) return passed('处理计算公式', '')
      const answer = await run(sheet, call, row, x, rows)
      const piece = ` ${x}.${column.title} ${answer?.msg ?? ''}；`
      if (answer?.result !== false) told += piece
      else {
        failures += piece
        if (coded.x >= 0) put(sheet, row, { [columns[coded.x]!.id]: '' }, step)
      }
    }
  }
  if (!sheet.isPasting) calculate(sheet, block)
  return failures ? failed(failures, '') : passed(told, '1')
}

/** The page's own arithmetic. Of many cells that are filled at once it hears once. */
export function calculate(sheet: Sheet, { x1, y1, x2, y2 }: Block) {
  untilSettled(sheet, sheet.calculateData?.(x1, y1, x2, y2, sheet.grid!))
}

const CALL = /^\s*(\w+)\s*\((.*)\)\s*$/s

/**
 * Runs a call like "isNumRange(str, 1, 9)". What a check knows by name comes from the sheet, whatever stands in its
 * place; the values that people typed take the other places in their order. An unknown name is no check.
 */
async function run(sheet: Sheet, call: string, row: Cells, x: number, rows: Cells[]): Promise<CheckResult | undefined> {
  const [, name = '', list = ''] = CALL.exec(call) ?? []
  const found = checkNamed(name)
  if (!found) return undefined
  const known: Partial<{ [Name in keyof Vocabulary]: () => Vocabulary[Name] }> = {
    str: () => row[x],
    findArray: () => rows.map((one) => one[x]).filter((value) => typeof value !== 'object' && !isBlank(value)),
    fa: () => sheet.fa,
    ind: () => x,
    myCol: () => recordOf(sheet, row),
    tableArray: () => [],
    zuvEvt: () => ({ datar: lookup(sheet, sheet.fa.tb_options!.columns[x]!), list: [] }),
  }
  const typed = list
    .split(',')
    .map((word) => word.trim())
    .filter((word) => word && !(word in known) && word !== 'datar')
  const given = found.param.map((one: keyof Vocabulary) => [one, known[one] ? known[one]() : typed.shift()])
  return found.run(Object.fromEntries(given), surroundings)
}

const lookup = ({ fa }: Sheet, { id }: Column): Datar => ({
  tbname: fa.tbname,
  matchObj: { [id]: '', ...ownerOf(fa) },
  projectObj: { _id: 1 },
  M_action: 'ChaXun',
})

interface Coded {
  x: number
  /** The column whose text the code is made from. */
  from: number
  len: string
}

function codeColumn(columns: Column[]): Coded {
  const typeOf = (column: Column) => (column.valueType as Doc[] | undefined)?.[0]
  const x = columns.findIndex((column) => typeOf(column)?.name === '编码(AA01)')
  const [title, len] = typeOf(columns[x] ?? ({} as Column))?.funs?.[0]?.parameter ?? []
  return { x, from: title ? columns.findIndex((column) => column.title === title) : -1, len }
}

function makeCode(sheet: Sheet, row: Cells, { x, from, len }: Coded): Promise<CheckResult> {
  const { columns, data } = sheet.grid!.options
  const taken = data.filter((one) => one !== row).map((one) => one[x])
  return check.EngCodeNumber(
    columns[from]!.title,
    len,
    { datar: lookup(sheet, columns[x]!), list: [] },
    taken,
    sheet.fa,
    recordOf(sheet, row),
  )
}
