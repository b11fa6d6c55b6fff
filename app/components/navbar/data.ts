import { bookkeeping, col, sheet, slot, withoutLinks } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/**
 * Print terminals are programs on the computers of a company. Each one has a record here, with its printers and the time
 * at which it last ran.
 */
export default {
  tbname: 'T_online',
  mainID: 'uid',
  tb_options: {
    tbname: '在线',
    ...sheet(),
    columns: [
      col('userID', '用户ID', 'text'),
      col('terminal', '终端名', 'text'),
      col('platform', '平台', 'text'),
      col('printings', '打印机组', 'text', { defaultVal: [] }),
      ...bookkeeping({ ...withoutLinks, images: false, files: false }),
    ],
    listMode: [
      slot('主图'),
      slot('主题', '用户ID', 'userID'),
      slot('图标'),
      slot('分类'),
      slot('其它', '终端名', 'terminal'),
    ],
  },
} satisfies TableData
