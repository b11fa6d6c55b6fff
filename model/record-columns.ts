/** Columns that the goods, money and payroll tables have alike. */
import { bookkeeping, choices, col, inner } from './columns.ts'

/** The closing columns as these tables have them: pictures and update time are kept, but not shown. */
export const closing = (differences: Parameters<typeof bookkeeping>[0] = {}) =>
  bookkeeping({ images: inner, up_time: inner, uid: { title: '用户id' }, lid: { defaultVal: ' ' }, ...differences })

/** How far a request for money has come; its card shows a picture for each state. */
export const approval = () =>
  col('audit', '审核', 'radioGroup', {
    readOnly: true,
    defaultVal: '0',
    items: choices({ 待处理: '0', 已通过: '1', 已放款: '2', 驳回: '3' }),
  })

export const approvalIcons = (): [string[], string[]] => [
  ['awaitMin.png', 'audit.png', 'complete.png', 'gantanhao.png'],
  ['#c3be18', '#00aaff', '#61A706', '#ff0000'],
]
