import { bookkeeping, col, sheet, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/**
 * Share links. The `type` of a link to a list is "List", and that of a link to a form is "Edit". `lookCount` stays 0,
 * since no code counts the visits.
 */
export default {
  tbname: 'T_share',
  mainID: 'uid',
  tb_options: {
    tbname: '分享',
    ...sheet(),
    columns: [
      col('nickname', '用户昵称', 'text'),
      col('groupname', '公司简称', 'text'),
      col('type', '类型', 'text'),
      col('dataIds', '数据id', 'text', { defaultVal: [] }),
      col('endDate', '有效期', 'calendar'),
      col('lookCount', '浏览次数', 'number', { defaultVal: 0 }),
      ...bookkeeping(),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '用户昵称', 'nickname'),
      slot('图标'),
      slot('分类'),
      slot('其它', '公司简称', 'groupname'),
    ],
  },
} satisfies TableData
