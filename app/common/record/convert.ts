/**
 * Lines that are counted in a second unit: a formula turns their quantity into the unit in which stock is kept. Used
 * formulas are remembered for their voucher and pair of units.
 */
import { fixed, isNumeric, product, quotient } from '#model/amount.ts'
import type { Datar, Doc, ZuvEvt } from '#model/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { ownerOfLines, placeOf } from '#app/tables.ts'
import { check } from '#app/common/check/index.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { zuvData } from '#app/common/request/request.ts'

/** A change on a form: the column's position, the kind of event, the record, the id of the changed column. */
type Change = [index: number, kind: string, line: Doc, changed?: string]
type Ask = (envelope: ZuvEvt, label?: string) => Promise<any>

const CONVERSION = ['formula', 'conQuantity', 'conUnitPrice']

/**
 * Brings a changed line's quantity and price in step with its conversion. A line that was only opened has no changed
 * column, and keeps what it has. Resolves when the line is done.
 */
export async function calculateFormula([, , line, changed = '']: Change, fa: PageData, ask: Ask = zuvData) {
  const isConverted = Boolean(line.conUnit) && line.conUnit !== line.unit
  if (isConverted || !line.formula) showConversion(fa, isConverted)
  // what counts in one unit again is not paid by the other
  const isOver = !isConverted && (['unit', 'conUnit'].includes(changed) || (changed === 'formula' && !line.formula))
  if (isOver) line.conQuantity = line.conUnitPrice = ''
  if (isConverted && !(await recall(line, changed, fa, ask))) return
  if (changed || !line.quantity) convert(line, fa)
}

function showConversion({ tb_options }: PageData, shown: boolean) {
  for (const column of tb_options?.columns ?? []) if (CONVERSION.includes(column.id)) column.hidden = !shown
}

/** Fills in the remembered formula and the latest price. False when the line was changed in the meantime. */
async function recall(line: Doc, changed: string, fa: PageData, ask: Ask) {
  const asked = { unit: line.unit, conUnit: line.conUnit, formula: line.formula }
  const isCurrent = () => line.unit === asked.unit && line.conUnit === asked.conUnit && line.formula === asked.formula
  const pair = { conUnit: line.conUnit, unit: line.unit, gid: da.gid }
  // a failed look-up has said so itself; the line goes on with what it has
  const first = async (datar: Omit<Datar, 'M_action'>): Promise<Doc | undefined> =>
    ((await ask({ datar: { M_action: 'ChaXun', page: 1, ...datar }, isLoad: 'loading', list: [] }).catch(() => [])) ||
      [])[0]

  const isNewPair = changed === 'unit' || changed === 'conUnit'
  if (isNewPair || (!line.formula && changed !== 'formula')) {
    const matchObj = { tbname: voucherOf(fa), ...pair }
    const found = await first({ tbname: 'T_formula', matchObj, projectObj: { formula: 1, _id: 0 }, pageSize: 6 })
    if (!isCurrent()) return false
    if (found?.formula) line.formula = asked.formula = found.formula
  }
  if (line.formula && Number(line.unitpriceoption) === 1 && !line.conUnitPrice && changed !== 'conUnitPrice') {
    const found = await first({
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

/** The table of the records whose lines these are. */
function voucherOf(fa: PageData) {
  const lines = placeOf(fa.tbname)
  return lines && ownerOfLines(lines)?.data.tbname
}

function convert(line: Doc, fa: PageData) {
  // nothing of it, or nothing to pay for it, is an entry like any other
  if (!line.formula || !line.conUnit || !isNumeric(line.conQuantity) || !isNumeric(line.conUnitPrice)) return
  const { result, msg, data } = check.isCalculate(fa, line, line.formula)
  if (!result) return toast(msg)
  if (!Number.isFinite(data)) return toast('计算失败')
  line.quantity = fixed(data, 4)
  // nothing in stock has no price: the line keeps the one it has
  if (data) line.unitPrice = fixed(quotient(product(line.conUnitPrice, line.conQuantity, 12), data, 4), 4)
}
