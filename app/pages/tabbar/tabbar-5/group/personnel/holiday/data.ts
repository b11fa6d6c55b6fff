import { bookkeeping, checks, choices, col, labelledSlot, locked, sheet, slot } from '#app/words/columns.ts'
import { applicant, approvalIcons } from '#app/words/approval.ts'
import type { TableData } from '#model/table.ts'

/**
 * Requests for leave. No page lets a superior grant them so far. A pay run does not deduct leave. If a worker had leave
 * that some firms do not pay, such as 事假, the pay run warns the user, who can then lower the pay.
 */
export default {
  tbname: 'T_holiday',
  cardNumBoxshow: true,
  icon: approvalIcons(),
  tb_options: {
    tbname: '请假',
    ...sheet(),
    columns: [
      applicant('员工'),
      col('type', '类别', 'radioGroup', {
        defaultVal: '2',
        items: choices({
          产假: '1',
          事假: '2',
          探亲假: '3',
          丧假: '4',
          放假: '5',
          周末: '6',
          待料: '7',
          公出: '8',
          通宵: '9',
        }),
      }),
      col('serialNumber', '流水号', 'text', { ...locked, funs: [checks.fills('formCodeNumber', { ind: 2 })] }),
      col('cause', '请假事由', 'textarea'),
      col('startDate', '开始时间', 'calendar', { funs: [checks.isNotEmpty()] }),
      col('endDate', '结束时间', 'calendar', { funs: [checks.isNotEmpty()] }),
      col('days', '天数', 'text', { ...locked, funs: [checks.fills('calDayHour')] }),
      // leave has no state "paid", unlike claims and loans
      col('audit', '审核', 'radioGroup', {
        ...locked,
        defaultVal: '0',
        items: choices({ 待处理: '0', 已通过: '1', 驳回: '3' }),
      }),
      ...bookkeeping(),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '员工', 'supplier'),
      slot('图标', '审核', 'audit'),
      slot('分类', '类别', 'type'),
      labelledSlot('其它', '请假事由', 'cause'),
      labelledSlot('其它', '开始时间', 'startDate'),
      slot('其它', '结束时间', 'endDate'),
      labelledSlot('其它', '天数', 'days'),
    ],
  },
} satisfies TableData
