/** The texts of a spreadsheet page. The description of its table can replace them, in `text`. */
import type { PageData } from '#app/common/data/com.ts'

const texts = {
  search: '搜索',
  noRecordsFound: '没有发现记录',
  DeployColumn: '列配置',
  orderAscending: '升序',
  orderDescending: '降序',
  insertANewRowBefore: '在前面插入一个新行',
  insertANewRowAfter: '在后面插入一个新行',
  deleteSelectedRows: '删除选定的行',
  areYouSureToDeleteTheSelectedRows: '确定要删除选定的行吗?',
  noCellsSelected: '没有选择单元格',
  copy: '复制...',
  paste: '粘贴...',
  saveAs: '另存...',
  about: '关于我们',
}

export const textsFor = (fa: PageData): typeof texts => ({ ...texts, ...fa.tb_options?.text })

export type Text = keyof typeof texts
