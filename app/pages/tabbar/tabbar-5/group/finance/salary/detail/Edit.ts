import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/fun/request.ts'
import { linePage } from '#app/templates/linePage.ts'
import data from './data.ts'
import { payable, proRata } from './pay-line.calc.ts'

export default linePage(data, {
  /** Lines of a stored pay run name the staff member without the wage scheme. */
  start(fa) {
    const staff: Doc = da.tempData?.productId ?? {}
    fa.scheme = staff.wage_fid
    if (!fa.scheme && staff.position_fid) {
      void schemeOf(staff.position_fid).then(
        (scheme) => (fa.scheme = scheme),
        () => {},
      )
    }
  },
  calculate(event, fa) {
    if (!event) return
    const [, , line, changed] = event
    if (changed === 'bubbDays' && fa.scheme) Object.assign(line, proRata(line, fa.scheme))
    line.amount = payable(line)
  },
})

async function schemeOf(position: string): Promise<Doc | undefined> {
  const find = async (tbname: string, _id: string) =>
    (await rowsOf({ tbname, matchObj: { _id, gid: da.gid }, pageSize: 1 }))[0]
  const held = await find('T_position', position)
  return held?.wage_fid ? find('T_wage', held.wage_fid) : undefined
}
