/** The newest version, and a text about the app. Phones look for new versions in `T_edition`, not in `T_update`. */
import manifest from '#app/manifest.ts'
import type { Sheet } from '../sheet.ts'
import { ago } from '../time.ts'

/**
 * Spread into the rows of both `T_edition` and `T_update`, so the two cannot name different
 * versions. The values come from the manifest, and a new version there needs no change here.
 */
const release = {
  appName: manifest.name,
  platformType: 'android',
  versionName: manifest.versionName,
  appid: manifest.appid,
  versionCode: manifest.versionCode,
}

/**
 * A function, so the dates are reckoned when the books are filled. Both version rows use the same
 * 15 days and have to be changed together.
 */
export const aboutApp = (): Sheet[] => [
  {
    tbname: 'T_edition',
    rows: [
      {
        ...release,
        repairBugs: ['长名称不再被截断', '断网后重新连接更快'],
        addModules: ['出库单可以分享给客户'],
        newest: '1',
        register_date: ago(15),
      },
    ],
  },
  { tbname: 'T_update', rows: [{ ...release, register_date: ago(15) }] },
  {
    tbname: 'T_vesko',
    rows: [
      {
        title: '关于Vesko',
        content: [
          { title: '主要', content: '\t个人和小微企业的随身办公室：人事、生产、采购、收款和付款，一部手机就够了。' },
          { title: '给谁用', content: '几个人的小厂、街边的店、自己接单的手艺人。' },
          { title: '我们在意的事', content: '账要对，打开要快，不会的地方有人说清楚。' },
        ],
        register_date: ago(30),
      },
    ],
  },
]
