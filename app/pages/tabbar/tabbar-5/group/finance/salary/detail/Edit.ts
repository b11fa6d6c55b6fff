import { toNumber } from '#model/amount.ts'
import { payable, proRata } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/fun/request.ts'
import { linePage } from '#app/templates/linePage.ts'
import data from './data.ts'

export default linePage(data, {
  start(fa) {
    fa.scheme = schemeOf(da.tempData?.productId ?? {}).catch(() => undefined)
  },
  calculate(event, { scheme }) {
    if (!event) return
    const [, , line, changed] = event
    line.amount = payable(line)
    if (changed === 'bubbDays') return payDays(line, scheme)
  },
})

/**
 * A month is paid whole, whatever days somebody was there: only other days than the run has found bring other pay. The
 * scheme may still be on its way, and the days may change until it is there.
 */
async function payDays(line: Doc, coming: Promise<Doc | undefined>) {
  const scheme = await coming
  const isWhole = line.whole && toNumber(line.bubbDays) === toNumber(line.whole.bubbDays)
  const { minimum, lead } = isWhole ? line.whole : scheme ? proRata(line, scheme) : line
  Object.assign(line, { minimum, lead })
  line.amount = payable(line)
}

/** Lines of a stored pay run, and staff members just picked, come without the wage scheme. */
async function schemeOf({ _id, position_fid, wage_fid }: Doc): Promise<Doc | undefined> {
  if (wage_fid || !_id) return wage_fid
  const find = async (tbname: string, _id: string) =>
    (await rowsOf({ tbname, matchObj: { _id, gid: da.gid }, pageSize: 1 }))[0]
  const position = position_fid ?? (await find('T_staff', _id))?.position_fid
  const held = position && (await find('T_position', position))
  return held?.wage_fid ? find('T_wage', held.wage_fid) : undefined
}
