import { payLineSlots } from '#app/words/pay-lines.ts'
import type { Own } from '#model/page.ts'
import type { TableData } from '#model/table.ts'

/**
 * A tile shows the total of six months. If `noCol` is set, it shows only what is still unpaid.
 * A tap opens `url` with the company's id added.
 */
const report = (title: string, tbname: string, noCol: string, bgColor: string, target: string) => ({
  title,
  tbname,
  noCol,
  bgColor,
  url: `/pages/tabbar/tabbar-5/group/${target}=`,
})

export default {
  tbname: '',
  mainData: [
    report('销售额', 'T_outProduct', '', '#00aaff', 'production/outProduct/List?id'),
    report('收入', 'T_inMoney', '', '#ff0000', 'finance/inMoney/List?id'),
    report('采购', 'T_inProduct', '', '#c2c260', 'production/inProduct/List?id'),
    report('未收', 'T_outProduct', 'used', '#ff7801', 'finance/inMoney/ListNoEnd?NoEndId'),
    report('未付', 'T_inProduct', 'used', '#14e5bc', 'finance/outMoney/ListNoEnd?NoEndId'),
    report('开支', 'T_outMoney', '', '#00aa00', 'finance/outMoney/List?id'),
    { title: '结余', bgColor: '#5500ff' },
  ],
  noData: '空空如也',
  /** For the user's own pay, at the top of the page. */
  listMode: payLineSlots('合计'),
} satisfies TableData & Own<'mainData' | 'noData' | 'listMode'>
