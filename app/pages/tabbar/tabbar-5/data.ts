import { accountCard, accountColumns, newAccountColumns } from '#app/words/account.ts'
import { sheet } from '#app/words/columns.ts'
import { headsAndFields } from '#app/words/heads.ts'
import { menuEntry } from '#app/words/menus.ts'
import { sexIcon } from '#app/words/person.ts'
import type { Own } from '#model/page.ts'
import type { TableData } from '#model/table.ts'

const logo = 'static/logo.png'

const companies = menuEntry('我的组织', '/pages/tabbar/tabbar-5/group/List?back=1&id=')
const addresses = menuEntry('我的地址', '/pages/tabbar/tabbar-5/address/List?back=1&id=')
const about = menuEntry('关于Vesko', '/pages/tabbar/tabbar-5/vesko/vesko?back=1&id=')
const privacy = menuEntry('隐私政策', '/pages/tabbar/tabbar-5/privacy/privacy?back=1&id=')
const update = menuEntry('检查更新', '/pages/tabbar/tabbar-5/update/update?back=1&id=')
const versions = menuEntry('TS_edition', '/pages/edition/List?back=1&id=', logo)

export default {
  tbname: 'uni-id-users',
  mainID: 'uid',
  rowsOf: 'accounts',
  nameColumn: 'nickname',
  isFoundByIdAlone: true,
  pickedOnce: true,
  tb_options: {
    tbname: '用户',
    ...sheet(),
    columns: accountColumns(),
    listMode: accountCard(),
  },
  ...headsAndFields(newAccountColumns()),
  icon: sexIcon(),
  vipIcon: [
    ['vip0.png', 'vip1.png', 'vip2.png', 'vip3.png', 'vip4.png', 'vip5.png'],
    ['#ffffff', '#00aaff', '#ffffff', '#ffffff', '#ffffff', '#ffffff'],
    ['V0会员', 'V1会员', 'V2会员', 'V3会员', 'V4会员', 'V5会员'],
  ],
  headHeight: 140,
  /** `noapp` is on the profile tab, `app` on the account's form. Only the administrator sees entries with `TS_`. */
  drawerData: {
    noapp: [
      companies,
      addresses,
      menuEntry('我的简历', '/pages/tabbar/tabbar-5/resume/Edit?back=1&EditId='),
      about,
      privacy,
      update,
      menuEntry('意见反馈', '/pages/tabbar/tabbar-5/feedBack/feedBack?back=1&fkId='),
      versions,
      menuEntry('TS_简历列表', '/pages/tabbar/tabbar-5/resume/List?back=1&fkId=', logo),
      menuEntry('TS_反馈列表', '/pages/tabbar/tabbar-5/feedBack/List?back=1&fkId=', logo),
      menuEntry('TS_投诉列表', '/pages/tabbar/tabbar-2/complain/List?back=1&fkId=', logo),
    ],
    app: [
      companies,
      addresses,
      update,
      about,
      versions,
      privacy,
      menuEntry('TS_颜色管理', '/pages/color/List?back=1&id='),
    ],
  },
  gearData: [
    menuEntry('修改密码', '/pages/tabbar/tabbar-5/forget/forget?back=1&id='),
    menuEntry('注销账号', '/pages/tabbar/tabbar-5/destruction/destruction?back=1&id='),
  ],
} satisfies TableData & Own<'vipIcon' | 'headHeight' | 'gearData'>
