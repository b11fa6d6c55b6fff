import { bookkeeping, col, digits, sheet, shown, slot, withoutLinks } from '#app/words/columns.ts'
import { ALL_RIGHTS } from '#model/rights.ts'
import type { TableData } from '#model/table.ts'
import { tools } from '#app/words/tools.ts'

/** The versions of the app. The administrator adds a new one, and Android phones then offer it to their users. */
export default {
  tbname: 'T_edition',
  rights: 'administrator',
  mainID: 'uid',
  dropId: { uid: '' },
  tb_options: {
    tbname: '版本',
    ...sheet(),
    columns: [
      col('appName', '应用名称', 'text'),
      // No new version gets this misspelt default: the form fills in "android". Old records still have it.
      col('platformType', '平台类型', 'text', { defaultVal: 'andiord' }),
      col('versionName', '版本名称', 'text'),
      col('appid', '应用标识', 'text', { placeholder: '完整标识' }),
      col('versionCode', '应用版本号', 'text', digits),
      col('repairBugs', '优化', 'array'),
      col('addModules', '新增功能', 'array'),
      col('newest', '最新', 'radio'),
      ...bookkeeping({ ...withoutLinks, images: shown, files: shown }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '版本名称', 'versionName'),
      slot('图标', '最新', 'newest'),
      slot('分类', '平台类型', 'platformType'),
      slot('其它', '应用名称', 'appName'),
      slot('其它', '创建时间', 'register_date'),
    ],
  },
  permission: { ...ALL_RIGHTS },
  tool: tools('save'),
  icon: [
    ['lucency.png', 'main.png', 'sex2.png', 'sex3.png', 'sex4.png'],
    ['#ffffff', '#61A706', '#5a5a5a', '#ffaa00', '#5a5a5a'],
  ],
} satisfies TableData
