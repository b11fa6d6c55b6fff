import { toNumber } from '#model/amount.ts'
import { payable, proRata } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { linePage } from '#app/templates/linePage.ts'
import data from './data.ts'

export default linePage(data, {
  start(fa) {
    const { productId: worker, basis }: Doc = da.tempData || {}
    fa.memory.basis = basis ?? schemeOf(worker ?? {}).catch(() => undefined)
  },
  calculate(event, fa) {
    // the editor also calls this after a check, without an event
    if (!event) return
    const [, , line, changed] = event
    line.amount = payable(line)
    if (changed === 'bubbDays') return payDays(line, fa.memory.basis)
  },
})

/** The user has changed the days: fixed pay (`lead`) and least pay (`minimum`) follow them, by the wage scheme. */
async function payDays(line: Doc, loadingBasis: Doc | Promise<Doc | undefined>) {
  const basis = await loadingBasis
  if (!basis) return
  // if the user types the number of days that the pay run had found, the line gets its sums back, too
  const isAsInRun = 'lead' in basis && toNumber(line.bubbDays) === toNumber(basis.bubbDays)
  const { minimum, lead } = isAsInRun ? basis : proRata(line, basis)
  Object.assign(line, { minimum, lead })
  line.amount = payable(line)
}

/** The wage scheme of a worker whom the user has added to the run himself. Other lines have theirs in `basis`. */
async function schemeOf({ _id, position_fid }: Doc): Promise<Doc | undefined> {
  const find = async (tbname: string, _id: string) =>
    (await rowsOf({ tbname, matchObj: { _id, gid: da.gid }, pageSize: 1 }))[0]
  const positionId = position_fid ?? (_id && (await find('T_staff', _id))?.position_fid)
  const position = positionId && (await find('T_position', positionId))
  return position?.wage_fid ? find('T_wage', position.wage_fid) : undefined
}
