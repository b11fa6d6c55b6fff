/*
 * Builds the sheet of shareholders. An edit of 出资额 or 分红额 fetches the stored amounts of the whole
 * company, merges them with the sheet in totals, and hands both sums to calcula with the places of
 * the ratio columns.
 */
import type { ZsgcResult } from '#model/request.ts'
import { TOKEN_VALID } from '#model/sign-in.ts'
import { da } from '#app/common/data/da.ts'
import { call } from '#app/kit/cloud.ts'
import { tablePage } from '#app/templates/tablePage.ts'
import data from './data.ts'
import { totals } from './ratios.calc.ts'

/** The ratios in all rows follow the amounts while the user types. */
export default tablePage(data, {
  async calculate(x, y, _x2, _y2, { options }) {
    const at = (id: string) => options.columns.findIndex((column) => column.id === id)
    const [fund, dividend] = [at('fund_number'), at('dividend_number')]
    if (!da.gid || (x !== fund && x !== dividend)) return
    // Taken before the first await: totals recognises the edited row by identity, so it must be
    // this very array.
    const editedRow = options.data[y]!
    if ((await this.$request())?.msg !== TOKEN_VALID) return
    const sums = await call<ZsgcResult>('ZSGC', {
      tbname: data.tbname,
      matchObj: { gid: da.gid },
      projectObj: { fund_number: 1, dividend_number: 1 },
      M_action: 'ChaXunSum',
    }).catch(() => undefined)
    // If the request fails, the ratios stay as they are.
    const holdings = sums?.data?.data
    if (!holdings) return
    const [invested, paid] = totals(holdings, options.data, editedRow, {
      _id: at('_id'),
      fund_number: fund,
      dividend_number: dividend,
    })
    this.master().calcula(invested, paid, at('investment_ratio'), at('dividend_ratio'), fund, dividend)
  },
})
