import { checks, choices, col, locked } from './columns.ts'

/** The worker who asks for leave or money. The app fills in the user himself. */
export const applicant = (title: string) =>
  col('supplier', title, 'selSupplier', {
    ...locked,
    selTbname: 'T_staff',
    isWriter: true,
    funs: [checks.isNotEmpty()],
  })

/** No page changes the state yet: a superior answers a request in words, in its field `cause`. */
export const approval = () =>
  col('audit', '审核', 'radioGroup', {
    ...locked,
    defaultVal: '0',
    // a request without a state still waits for an answer
    refills: true,
    items: choices({ 待处理: '0', 已通过: '1', 已放款: '2', 驳回: '3' }),
  })

export const approvalIcons = (): [string[], string[]] => [
  ['awaitMin.png', 'audit.png', 'complete.png', 'gantanhao.png'],
  ['#c3be18', '#00aaff', '#61A706', '#ff0000'],
]
