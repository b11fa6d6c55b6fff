import { bookkeeping, col, sheet, slot, withoutDefaults, withoutLinks } from '#app/words/columns.ts'
import { headsAndFields } from '#app/words/heads.ts'
import type { TableData } from '#model/table.ts'

const columns = withoutDefaults([
  col('appName', '应用名称', 'text'),
  col('platformType', '平台类型', 'text'),
  col('versionName', '版本名称', 'text'),
  col('appid', '应用标识', 'text'),
  col('versionCode', '应用版本号', 'text'),
  ...bookkeeping(withoutLinks),
])

/** The page 检查更新 takes its title from here. No page reads the records: phones find new versions in `T_edition`. */
export default {
  tbname: 'T_update',
  rights: 'administrator',
  tb_options: {
    tbname: '更新',
    ...sheet(),
    columns,
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '应用名称', 'appName'),
      slot('图标'),
      slot('分类'),
      slot('其它', '平台类型', 'platformType'),
    ],
  },
  ...headsAndFields(columns),
} satisfies TableData
