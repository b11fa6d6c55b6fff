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
  // If the user types the pay run's number of days again, the line gets the pay run's sums again. The sums of `proRata`
  // can be lower, since the pay run also pays for days without a punch.
  const isAsInRun = 'lead' in basis && toNumber(line.bubbDays) === toNumber(basis.bubbDays)
  const { minimum, lead } = isAsInRun ? basis : proRata(line, basis)
  Object.assign(line, { minimum, lead })
  line.amount = payable(line)
}

/** Loads the wage scheme for a line that the user has added. On lines from the pay run, `basis` holds the scheme. */
async function schemeOf({ _id, position_fid }: Doc): Promise<Doc | undefined> {
  const find = async (tbname: string, _id: string) =>
    (await rowsOf({ tbname, matchObj: { _id, gid: da.gid }, pageSize: 1 }))[0]
  const positionId = position_fid ?? (_id && (await find('T_staff', _id))?.position_fid)
  const position = positionId && (await find('T_position', positionId))
  return position?.wage_fid ? find('T_wage', position.wage_fid) : undefined
}
