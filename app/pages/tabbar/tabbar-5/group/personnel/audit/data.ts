import { bookkeeping, col, labelledSlot, locked, sheet, slot, typedBefore } from '#app/words/columns.ts'
import { approval, approvalIcons } from '#app/words/approval.ts'
import type { TableData } from '#model/table.ts'

/** When a worker asks for leave or money, the server adds a row here. His superior answers in words, in `cause`. */
export default {
  tbname: 'T_audit',
  cardNumBoxshow: true,
  icon: approvalIcons(),
  tb_options: {
    tbname: '审核',
    ...sheet(),
    columns: [
      // the worker's request; the next column says in which table it is stored
      col('productId', '引用表', 'cardObj', { cardTbname: 'T_Product', cardTbnameIn: 'tbname' }),
      col('tbname', '表名', 'text', { ...locked, namesTable: true, defaultVal: '支出' }),
      col('type', '表中文名', 'autocomplete', typedBefore()),
      col('cause', '处理意见', 'textarea'),
      col('startDate', '审核时间', 'calendar'),
      approval(),
      col('staff', '审核人', 'text'),
      ...bookkeeping(),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '引用表', 'productId'),
      slot('图标'),
      slot('分类', '表中文名', 'type'),
      labelledSlot('其它', '表名', 'tbname'),
      labelledSlot('其它', '处理意见', 'cause'),
      labelledSlot('其它', '审核时间', 'startDate'),
      labelledSlot('其它', '审核', 'audit'),
      labelledSlot('其它', '审核人', 'staff'),
    ],
  },
  defaultData: {},
} satisfies TableData
