/**
 * The drawer of a form shows the entries in `app`. Only tabs in the app's bottom bar show entries in `noapp`. When the
 * user taps an entry, the app opens the address in `url`, followed by the id of the record or company.
 */
import type { MenuEntry } from '#model/table.ts'

interface Menus {
  noapp: MenuEntry[]
  app: MenuEntry[]
}

export const menuEntry = (cnName: string, url: string, src = 'static/wode/jianli.png'): MenuEntry => ({
  cnName,
  url,
  src,
})

/** The tabs of the workbench. The first has all tiles that can show how many records are waiting. */
export const tileTabs = ['待办', '人事', '订单', '商品', '生产', '财务', '其它'] as const
export type TileTab = (typeof tileTabs)[number]

const companyEntry = (cnName: string, page: string, src?: string) =>
  menuEntry(cnName, `/pages/tabbar/tabbar-5/group/${page}?id=`, src)

/** Only the administrator of the server, not that of a company, sees the menu entries with "TS_" in their names. */
export const isForAdministrator = ({ cnName }: { cnName?: string }) => Boolean(cnName?.includes('TS_'))

/** No tab has this menu, so users never see its `noapp`. */
export const companyMenu = (mark = ''): Menus => ({
  noapp: [
    companyEntry('股权设定-H5', 'stock/Table'),
    companyEntry('架构设定-H5', 'structure/Table'),
    companyEntry(`${mark}股权设定-APP`, 'stock/List'),
    companyEntry(`${mark}架构设定-APP`, 'structure/List'),
    companyEntry('人事管理', 'personnel/menu'),
    companyEntry('财务设定', 'finance/menu'),
  ],
  app: [
    companyEntry('股权设定', 'stock/List'),
    companyEntry('架构设定', 'structure/List'),
    companyEntry('人事管理', 'personnel/menu'),
    companyEntry('财务设定', 'finance/menu'),
  ],
})

const notSetUp = (cnName: string) => menuEntry(cnName, '/pages/tabbar/tabbar-5/tabbar-5')

export const placeholderMenu = (): Menus => ({ noapp: [notSetUp('待配置H5')], app: [notSetUp('待配置APP')] })

const listed = (type: string, cnName: string, directory: string, picture: string, count = 0): MenuEntry => ({
  ...companyEntry(cnName, `${directory}/List`, `static/${picture}`),
  type,
  count,
})

/** No page shows these entries: the menus of production and finance are made from the directories of their pages. */
export const departmentMenu = (): Menus => ({
  noapp: [
    listed('公司信息', '考勤班次', 'personnel/attendance/attClass', 'tabbar_3/kehu.png', 1),
    listed('公司信息', '客户信息', 'groupBook', 'tabbar_3/kehu.png', 1),
    listed('公司信息', '员工信息', 'personnel/staff', 'tabbar_3/yuangong.png'),
    listed('公司信息', '部组设定', 'structure', 'tabbar_3/bumen.png'),
    listed('公司信息', '职位', 'personnel/position', 'tabbar_3/gangwei.png'),
    listed('公司信息', '股份', 'stock', 'tabbar_3/gufen.png'),
    listed('公司信息', '考勤', 'personnel/attendance', 'tabbar_3/kaoqin.png'),
    listed('公司信息', '考勤维护', 'personnel/attendance/attData', 'tabbar_3/kaoqin.png'),
    listed('采购', '商品名称', 'production/product', 'tabbar_3/shangpin.png'),
    listed('采购', '商品入库', 'production/inProduct', 'tabbar_3/ruku.png'),
    listed('采购', '商品出库', 'production/outProduct', 'tabbar_3/chuku.png'),
  ],
  app: [notSetUp('待配置APP')],
})
