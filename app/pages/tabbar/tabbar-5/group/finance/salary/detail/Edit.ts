import { toNumber } from '#model/amount.ts'
import { payable, proRata } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/fun/request.ts'
import { linePage } from '#app/templates/linePage.ts'
import data from './data.ts'

export default linePage(data, {
  /** Lines of a stored pay run, and staff members just picked, come without the wage scheme. */
  start(fa) {
    const { productId, bubbDays, minimum, lead }: Doc = da.tempData || {}
    const staff: Doc = productId ?? {}
    fa.before = { bubbDays, minimum, lead }
    fa.scheme = staff.wage_fid
    if (!fa.scheme && staff._id) {
      void schemeOf(staff).then(
        (scheme) => (fa.scheme = scheme),
        () => {},
      )
    }
  },
  calculate(event, fa) {
    if (!event) return
    const [, , line, changed] = event
    if (changed === 'bubbDays') Object.assign(line, fixedPay(line, fa))
    line.amount = payable(line)
  },
})

/** A month is paid whole, whatever days somebody was there: only other days than before bring other pay. */
function fixedPay(line: Doc, { before: { bubbDays, ...pay }, scheme }: Doc): Doc {
  if (toNumber(line.bubbDays) === toNumber(bubbDays)) return pay
  return scheme ? proRata(line, scheme) : {}
}

async function schemeOf({ _id, position_fid }: Doc): Promise<Doc | undefined> {
  const find = async (tbname: string, _id: string) =>
    (await rowsOf({ tbname, matchObj: { _id, gid: da.gid }, pageSize: 1 }))[0]
  const position = position_fid ?? (await find('T_staff', _id))?.position_fid
  const held = position && (await find('T_position', position))
  return held?.wage_fid ? find('T_wage', held.wage_fid) : undefined
}
