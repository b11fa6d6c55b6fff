/** Menu entries that several descriptions bring along until a menu builds its own from the pages that exist. */
import type { MenuEntry, TableData } from './table.ts'

const notSetUp = (cnName: string): MenuEntry => ({
  cnName,
  url: '/pages/tabbar/tabbar-5/tabbar-5',
  src: 'static/wode/jianli.png',
})

export const placeholderMenu = (): TableData['drawerData'] => ({
  noapp: [notSetUp('待配置H5')],
  app: [notSetUp('待配置APP')],
})

const entry = (type: string, cnName: string, directory: string, picture: string, count = 0): MenuEntry => ({
  type,
  cnName,
  url: `/pages/tabbar/tabbar-5/group/${directory}/List?id=`,
  src: `static/tabbar_3/${picture}.png`,
  count,
})

/** The production and the finance menu start from the same entries. */
export const departmentMenu = (): TableData['drawerData'] => ({
  noapp: [
    entry('公司信息', '考勤班次', 'personnel/attendance/attClass', 'kehu', 1),
    entry('公司信息', '客户信息', 'groupBook', 'kehu', 1),
    entry('公司信息', '员工信息', 'personnel/staff', 'yuangong'),
    entry('公司信息', '部组设定', 'structure', 'bumen'),
    entry('公司信息', '职位', 'personnel/position', 'gangwei'),
    entry('公司信息', '股份', 'stock', 'gufen'),
    entry('公司信息', '考勤', 'personnel/attendance', 'kaoqin'),
    entry('公司信息', '考勤维护', 'personnel/attendance/attData', 'kaoqin'),
    entry('采购', '商品名称', 'production/product', 'shangpin'),
    entry('采购', '商品入库', 'production/inProduct', 'ruku'),
    entry('采购', '商品出库', 'production/outProduct', 'chuku'),
  ],
  app: [notSetUp('待配置APP')],
})
