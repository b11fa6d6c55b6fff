/** How far a request has come: leave, a loan, an expense claim. */
import { checks, choices, col, locked } from './columns.ts'

/** The worker who asks for something. The app fills in the user himself, who cannot pick another one. */
export const applicant = (title: string) =>
  col('supplier', title, 'selSupplier', {
    ...locked,
    selTbname: 'T_staff',
    isWriter: true,
    funs: [checks.isNotEmpty()],
  })

export const approval = () =>
  col('audit', '审核', 'radioGroup', {
    ...locked,
    defaultVal: '0',
    // a request without a state waits for an answer
    refills: true,
    items: choices({ 待处理: '0', 已通过: '1', 已放款: '2', 驳回: '3' }),
  })

/** A card's picture and colour for each state. */
export const approvalIcons = (): [string[], string[]] => [
  ['awaitMin.png', 'audit.png', 'complete.png', 'gantanhao.png'],
  ['#c3be18', '#00aaff', '#61A706', '#ff0000'],
]
