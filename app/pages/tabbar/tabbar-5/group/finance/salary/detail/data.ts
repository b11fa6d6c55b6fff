import { bookkeeping, col, hiddenAndLocked, locked, sheet } from '#app/words/columns.ts'
import { payLineSlots } from '#app/words/pay-lines.ts'
import type { TableData } from '#model/table.ts'

const payFields = [
  'minimum',
  'lead',
  'count',
  'times',
  'sales',
  'after',
  'boon',
  'subsidy',
  'lend',
  'attendance',
  'lastSurplus',
  'amount',
]

export default {
  symbols: '+',
  tbname: 'T_salaryDetail',
  printColumns: ['name', 'bubbDays', ...payFields],
  // the user exports the lines for his bank, which needs the accounts
  exportsToo: ['payAccount'],
  hiddenFromVisitors: payFields,
  tb_options: {
    tbname: '结算明细',
    ...sheet(),
    columns: [
      col('productId', '引用ID', 'cardObj', { cardTbname: 'T_staff' }),
      col('bubbDays', '出勤天数', 'number', { defaultVal: '0', hint: '改动后每天计月薪的1/30' }),
      col('goodDays', '优秀天数', 'number', hiddenAndLocked),
      col('minimum', '保底额', 'number', { ...locked, defaultVal: 0 }),
      col('lead', '管理', 'number', locked),
      col('count', '计件', 'number', locked),
      col('times', '计时', 'number', { hint: '按小时计薪的，填应得的金额' }),
      col('sales', '业务', 'number', locked),
      col('after', '跟单', 'number'),
      col('boon', '福利', 'number', { hint: '在保底额之外另发' }),
      col('subsidy', '补贴', 'number', { hint: '先补足保底额，超出的才多发' }),
      col('lend', '预借', 'number', { hint: '从工资中扣除的填负数，如 -500', inputmode: 'text', deducts: true }),
      col('attendance', '考勤', 'number', { hint: '扣款填负数，如 -50', inputmode: 'text' }),
      col('lastSurplus', '上期余额', 'number', { defaultVal: 0, inputmode: 'text' }),
      col('amount', '应发', 'number'),
      // kept in the line for users who may not see the staff records
      col('name', '姓名', 'text', hiddenAndLocked),
      ...bookkeeping(),
    ],
    listMode: payLineSlots('应发'),
  },
  startsEmpty: true,
  defaultData: {
    staff: ['张三'],
    minimum: [100],
    lead: [101],
    count: [102],
    times: [103],
    sales: [104],
    after: [105],
    boon: [106],
    subsidy: [107],
    lend: [108],
    attendance: [109],
    lastSurplus: [110],
    reality: [111],
  },
} satisfies TableData
