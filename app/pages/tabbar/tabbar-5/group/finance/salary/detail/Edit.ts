import { toNumber } from '#model/amount.ts'
import { payable, proRata } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { linePage } from '#app/templates/linePage.ts'
import data from './data.ts'

export default linePage(data, {
  start(fa) {
    fa.memory.paidDays = da.tempData?.bubbDays
  },
  calculate(event, fa) {
    // the editor also calls this after a check, without an event
    if (!event) return
    const [, , line, changed] = event
    line.amount = payable(line)
    if (changed === 'bubbDays') return payDays(line, fa.memory)
  },
})

/** The user has changed the days: fixed pay (`lead`) and least pay (`minimum`) follow them, by the wage scheme. */
async function payDays(line: Doc, memory: Doc) {
  memory.basis ??= line.basis ?? schemeOf(line.productId ?? {})
  try {
    const basis: Doc | undefined = await memory.basis
    if (basis) Object.assign(line, payFor(line, basis))
    line.amount = payable(line)
    memory.paidDays = line.bubbDays
  } catch (reason) {
    // The scheme did not load, so the pay is still the old one. The line goes back to the old number of days, too.
    // When the user next changes the days, the scheme is loaded again.
    memory.basis = undefined
    line.bubbDays = memory.paidDays
    throw reason
  }
}

/**
 * If the user types the number of days that the pay run had put on the line, the run's pay comes back. It can be more
 * than `proRata` gives, since a run also pays for days without a punch.
 */
function payFor(line: Doc, basis: Doc): Doc {
  const { bubbDays, minimum, lead } = basis
  const isAsInRun = 'lead' in basis && toNumber(line.bubbDays) === toNumber(bubbDays)
  return isAsInRun ? { minimum, lead } : proRata(line, basis)
}

/** Loads the wage scheme for a line that the user has added. On lines from the pay run, `basis` holds the scheme. */
async function schemeOf({ _id, position_fid }: Doc): Promise<Doc | undefined> {
  const find = async (tbname: string, _id: string) =>
    (await rowsOf({ tbname, matchObj: { _id, gid: da.gid }, pageSize: 1 }))[0]
  const positionId = position_fid ?? (_id && (await find('T_staff', _id))?.position_fid)
  const position = positionId && (await find('T_position', positionId))
  return position?.wage_fid ? find('T_wage', position.wage_fid) : undefined
}
