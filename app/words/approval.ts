import { checks, choices, col, locked } from './columns.ts'

/** The worker who asks for leave or money: the user, or a colleague if the user may edit all such records. */
export const applicant = (title: string) =>
  col('supplier', title, 'selSupplier', {
    ...locked,
    selTbname: 'T_staff',
    isWriter: true,
    funs: [checks.isNotEmpty()],
  })

/** No page changes the state yet: a superior answers in words, in the field `cause` of the table `T_audit`. */
export const approval = () =>
  col('audit', '审核', 'radioGroup', {
    ...locked,
    defaultVal: '0',
    // a request without a state still waits for an answer
    refills: true,
    items: choices({ 待处理: '0', 已通过: '1', 已放款: '2', 驳回: '3' }),
  })

/** Pictures and colours for the cards, in the order of the states. */
export const approvalIcons = (): [string[], string[]] => [
  ['awaitMin.png', 'audit.png', 'complete.png', 'gantanhao.png'],
  ['#c3be18', '#00aaff', '#61A706', '#ff0000'],
]
