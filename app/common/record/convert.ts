/** Paper sold by the ream (`conUnit`) is counted in sheets (`unit`): a formula such as 出库数量*500 converts a line. */
import { fixed, isNumeric, product, quotient } from '#model/amount.ts'
import type { Datar, Doc, ZuvEvt } from '#model/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { ownerOfLines, placeOf } from '#app/tables.ts'
import { check } from '#app/common/check/index.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { zuvData } from '#app/common/request/request.ts'

/** What a line's form reports when it opens, and after each change. */
type Change = [index: number, kind: string, line: Doc, changedColumn?: string]
type Ask = (envelope: ZuvEvt, label?: string) => Promise<any>

const CONVERSION = ['formula', 'conQuantity', 'conUnitPrice']
const isAtLastPrice = ({ unitpriceoption }: Doc) => Number(unitpriceoption) === 1

/** Converts quantity and price when the user changes a line. A line that he only opens keeps its quantity. */
export async function calculateFormula([, , line, changedColumn = '']: Change, fa: PageData, ask: Ask = zuvData) {
  const isConverted = Boolean(line.conUnit) && line.conUnit !== line.unit
  if (isConverted || !line.formula) showConversion(fa, isConverted)
  const isNoLongerConverted =
    !isConverted && (['unit', 'conUnit'].includes(changedColumn) || (changedColumn === 'formula' && !line.formula))
  if (isNoLongerConverted) line.conQuantity = line.conUnitPrice = ''
  if (isConverted && !(await fillFromLastTime(line, changedColumn, fa, ask))) return
  if (changedColumn || !line.quantity) convert(line, fa)
}

function showConversion({ tb_options }: PageData, shown: boolean) {
  for (const column of tb_options?.columns ?? []) if (CONVERSION.includes(column.id)) column.hidden = !shown
}

/** Fills in the last formula and, if wished, the last price. False if the user has changed units or formula since. */
async function fillFromLastTime(line: Doc, changedColumn: string, fa: PageData, ask: Ask) {
  const atRequest = { unit: line.unit, conUnit: line.conUnit, formula: line.formula }
  const isCurrent = () =>
    line.unit === atRequest.unit && line.conUnit === atRequest.conUnit && line.formula === atRequest.formula
  const pair = { conUnit: line.conUnit, unit: line.unit, gid: da.gid }
  // if a request fails, `ask` tells the user, and the line keeps its values
  const firstRow = async (datar: Omit<Datar, 'M_action'>): Promise<Doc | undefined> =>
    ((await ask({ datar: { M_action: 'ChaXun', page: 1, ...datar }, isLoad: 'loading', list: [] }).catch(() => [])) ||
      [])[0]

  const isNewPair = changedColumn === 'unit' || changedColumn === 'conUnit'
  if (isNewPair || (!line.formula && changedColumn !== 'formula')) {
    const matchObj = { tbname: voucherTable(fa), ...pair }
    const found = await firstRow({ tbname: 'T_formula', matchObj, projectObj: { formula: 1, _id: 0 }, pageSize: 6 })
    if (!isCurrent()) return false
    if (found?.formula) line.formula = atRequest.formula = found.formula
  }
  if (line.formula && isAtLastPrice(line) && !line.conUnitPrice && changedColumn !== 'conUnitPrice') {
    const found = await firstRow({
      tbname: fa.tbname,
      matchObj: { productId: line.productId?._id, ...pair },
      projectObj: { unitPrice: 1, conUnitPrice: 1, _id: 0 },
      pageSize: 1,
    })
    if (!isCurrent()) return false
    if (found?.conUnitPrice && !line.conUnitPrice) {
      toast('最新单价')
      line.unitPrice = found.unitPrice
      line.conUnitPrice = found.conUnitPrice
    }
  }
  return true
}

function voucherTable(fa: PageData) {
  const lines = placeOf(fa.tbname)
  return lines && ownerOfLines(lines)?.data.tbname
}

function convert(line: Doc, fa: PageData) {
  // the user may enter 0; while a field is empty nothing is converted
  if (!line.formula || !line.conUnit || !isNumeric(line.conQuantity) || !isNumeric(line.conUnitPrice)) return
  const { result, msg, data } = check.isCalculate(fa, line, line.formula)
  if (!result) return toast(msg)
  if (!Number.isFinite(data)) return toast('计算失败')
  line.quantity = fixed(data, 4)
  // if the formula gives a quantity of 0, no unit price can be computed: the line keeps the one that it has
  if (data) line.unitPrice = fixed(quotient(product(line.conUnitPrice, line.conQuantity, 12), data, 4), 4)
}
