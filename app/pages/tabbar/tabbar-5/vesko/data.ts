/*
 * Describes `T_vesko`, a table of titled texts, and carries the first content of the about page in
 * `tbData`.
 */
import { bookkeeping, col, labelledSlot, sheet, slot } from '#app/words/columns.ts'
import type { Own } from '#model/page.ts'
import type { TableData } from '#model/table.ts'

/**
 * The rows of `tbData` use the column ids `title` and `content` as their keys, so a renamed column
 * must be renamed there too. `Own` admits this key, which a plain table description does not have.
 */
export default {
  tbname: 'T_vesko',
  rights: 'administrator',
  mainID: 'uid',
  isFoundByIdAlone: true,
  tb_options: {
    tbname: 'Vesko',
    ...sheet(),
    columns: [
      col('title', '标题', 'text'),
      col('content', '内容', 'text', { defaultVal: '功能问题' }),
      ...bookkeeping(),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '标题', 'title'),
      slot('图标'),
      slot('分类'),
      labelledSlot('其它', '内容', 'content'),
    ],
  },
  defaultData: {},
  /** The about page shows this text until the administrator writes another. The first section's title is not shown. */
  tbData: [
    {
      title: '主要',
      content:
        '\t本应用是个人和小微企业的随身办公室：人事、生产、采购、收款和付款都记在手机上，可导出电子表格，随时随地都能使用。',
    },
    { title: '1开发初衷', content: '我们重视您的隐私：您的数据只属于您和您的组织，只用于提供您所使用的功能。' },
    { title: '2开发初衷', content: '我们重视您的隐私：您的数据只属于您和您的组织，只用于提供您所使用的功能。' },
  ],
} satisfies TableData & Own<'tbData'>
