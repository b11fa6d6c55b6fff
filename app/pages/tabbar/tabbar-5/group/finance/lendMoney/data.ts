import { bookkeeping, checks, col, labelledSlot, locked, sheet, shown, slot } from '#app/words/columns.ts'
import { applicant, approval, approvalIcons } from '#app/words/approval.ts'
import type { TableData } from '#model/table.ts'

/** Workers ask the company for loans, such as advances on wages. A new pay run reminds the user to deduct advances. */
export default {
  tbname: 'T_lendMoney',
  blocksCompanyDeletion: 'N笔借款',
  cardNumBoxshow: false,
  icon: approvalIcons(),
  tb_options: {
    tbname: '借款',
    ...sheet(),
    columns: [
      applicant('单位/员工'),
      col('source', '类目', 'autocomplete', { hidden: true, defaultVal: '支出', source: ['支出', '', '', ''] }),
      col('type', '类别', 'autocomplete', {
        defaultVal: '预支工资',
        source: ['预支工资', '预支货款', '预支加工款', '其它'],
        funs: [checks.isNotEmpty()],
      }),
      col('serialNumber', '流水号', 'text', { ...locked, funs: [checks.fills('formCodeNumber', { ind: 3 })] }),
      col('cause', '借款事由', 'textarea', { funs: [checks.isNotEmpty()] }),
      col('amount', '借款金额', 'number', { defaultVal: 0, funs: [checks.isNotEmpty()] }),
      col('ChineseNum', '大写金额', 'textarea', {
        ...locked,
        funs: [checks.fills('numToChinese', { codeCnName: '借款金额' })],
      }),
      col('startDate', '申请日期', 'calendar'),
      approval(),
      ...bookkeeping({ up_time: shown }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '单位/员工', 'supplier'),
      slot('图标', '审核', 'audit'),
      slot('分类', '类别', 'type'),
      labelledSlot('其它', '借款事由', 'cause'),
      labelledSlot('其它', '借款金额', 'amount'),
      slot('其它', '申请日期', 'startDate'),
    ],
  },
} satisfies TableData
