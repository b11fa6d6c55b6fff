import type { ZsgcResult } from '#model/request.ts'
import { TOKEN_VALID } from '#model/sign-in.ts'
import { da } from '#app/common/data/da.ts'
import { LOGIN } from '#app/common/fun/request.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { tablePage } from '#app/templates/tablePage.ts'
import data from './data.ts'
import { totals } from './ratios.calc.ts'

/** Each holder's parts of all investments and dividends follow the amounts as they are typed. */
export default tablePage(data, {
  async calculate(x, y, _x2, _y2, { options }) {
    const at = (id: string) => options.columns.findIndex((column) => column.id === id)
    const [fund, dividend] = [at('fund_number'), at('dividend_number')]
    if (!da.gid || (x !== fund && x !== dividend)) return
    const edited = options.data[y]!
    const reply = await this.$request().catch(() => undefined)
    if (!reply) return
    if (reply.msg !== TOKEN_VALID) {
      toast('请先登陆!')
      return this.$life.later(2000, () => this.$href(`${LOGIN}?back=1`, 1))
    }
    const sums = await call<ZsgcResult>('ZSGC', {
      tbname: data.tbname,
      matchObj: { gid: da.gid },
      projectObj: { fund_number: 1, dividend_number: 1 },
      M_action: 'ChaXunSum',
    }).catch(() => undefined)
    const holdings = sums?.data?.data
    if (!holdings) return
    const [invested, paid] = totals(holdings, options.data, edited, {
      _id: at('_id'),
      fund_number: fund,
      dividend_number: dividend,
    })
    this.master().calcula(invested, paid, at('investment_ratio'), at('dividend_ratio'), fund, dividend)
  },
})
