import { bookkeeping, checks, col, hiddenAndLocked, labelledSlot, locked, sheet, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/**
 * A pay run pays all staff, whichever department the user chooses in the form. It leaves out only people who have left
 * the company and earned nothing in the month.
 */
export default {
  tbname: 'T_salary',
  serialCodeInd: 3,
  findType: 'SeDetail', // no code reads this, but don't delete it
  payMonthField: 'salaryDate',
  closedWithoutRight: true,
  // The phone numbers and lodgings are those of the staff. The files can be lists of payments for the bank.
  hiddenFromVisitors: ['amount', 'discount', 'dueAmount', 'telphone', 'residence', 'files'],
  tb_options: {
    tbname: '结算',
    ...sheet(),
    columns: [
      col('structure', '部组名称', 'selSupplier', { selTbname: 'T_structure', funs: [checks.isNotEmpty()] }),
      col('salaryDate', '结算月', 'calendar', { isMonth: true, funs: [checks.isNotEmpty()] }),
      col('type', '类别', 'autocomplete', {
        ...hiddenAndLocked,
        defaultVal: '工资',
        source: ['工资', '自定义', '', ''],
      }),
      col('serialNumber', '结算号', 'text', { ...locked, funs: [checks.fills('formCodeNumber', { ind: 3 })] }),
      col('names', '名称', 'text', { funs: [checks.isNotEmpty()] }),
      col('detail', '明细', 'cardArray', {
        defaultVal: [],
        cardTbname: 'T_staff',
        placeholder: '选择部组名称后，自动生成全体员工的工资',
      }),
      col('amount', '总金额', 'number', { defaultVal: 0 }),
      col('discount', '差额', 'number', { defaultVal: 0 }),
      col('dueAmount', '实额', 'number', { defaultVal: 0 }),
      ...bookkeeping(),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '名称', 'names'),
      slot('图标', '已用'),
      slot('分类', '类别', 'structure'),
      labelledSlot('其它', '结算月', 'salaryDate'),
      slot('其它', '结算号', 'serialNumber'),
      labelledSlot('其它', '总金额', 'amount'),
    ],
  },
} satisfies TableData
