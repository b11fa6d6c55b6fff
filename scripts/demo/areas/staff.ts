/** The staff, their positions with rights and pay, and their leave. */
import type { Books } from '../books.ts'
import { rights } from '../rights.ts'
import { rows, sheet } from '../sheet.ts'
import type { Row } from '../sheet.ts'
import { ago, ahead } from '../time.ts'

/**
 * These lists hold table titles separated by spaces. The roles below share them, so a title added
 * here changes the rights of each role that uses the list.
 */
const officeTables = '报销 收款 借款 财务 付款 结算 集团联系人 股份'
const staffTables = '考勤 考勤班次 考勤数据 审核 请假 人事 其它待遇 待遇 部组'
const workshopTables = '商品入库 生产 商品出库 商品名称 记工'

/** Any visitor can sign in as a manager, so managers can't change positions or staff. */
const manager = rights({ 'look add edit': `${officeTables} ${staffTables} ${workshopTables}`, look: '职位 员工' })
/**
 * Can delete, but only in the office tables. The workshop tables, the staff and the wages are for
 * reading.
 */
const accountant = rights({
  'look add edit del': officeTables,
  'look add edit': '考勤 人事 请假 审核',
  look: `${workshopTables} 员工 待遇`,
})
/**
 * 'look add' without edit lets a seller hand in a claim, leave or a loan, but not change it
 * afterwards.
 */
const seller = rights({
  'look add edit': '集团联系人 商品出库 生产 收款 财务',
  'look add': '报销 请假 借款',
  look: '商品名称',
})
const storekeeper = rights({
  'look add edit': '商品入库 商品出库 商品名称 生产',
  'look add': '报销 请假',
  look: '集团联系人',
})
// The right to edit the menu 人事 lets a worker open the tiles of the workbench. It allows nothing else.
const worker = rights({ 'look add': '请假 考勤数据', 'look edit': '人事', look: '记工 考勤班次' })

/** Job number, name, sex, age in days, position, home, days since they came. */
type Person = [string, string, '0' | '1', number, string, string, number]

/**
 * The order matters: staffOf gives the accounts to the first two by position. The job number is
 * also the end of the telephone number and the name of the picture, so 1001 gets the picture drawn
 * as 1001.png.
 */
const team: Person[] = [
  ['1001', '周立夏', '0', 14000, '总经理', '外住', 700],
  ['1002', '林小满', '1', 12800, '厂长', '外住', 690],
  ['1003', '许白露', '0', 11900, '会计', '外住', 520],
  ['1004', '孟冬至', '1', 11000, '业务', '外住', 400],
  ['1005', '秦谷雨', '0', 10400, '仓管', '301宿舍', 310],
  ['1006', '沈秋分', '1', 13300, '员工', '302宿舍', 300],
  ['1007', '罗惊蛰', '1', 9300, '员工', '302宿舍', 66],
  ['1008', '白霜降', '0', 9900, '员工', '外住', 280],
]

const LEFT = '3'
/**
 * Nobody is registered earlier than this, however long they have worked here. Someone who came 700
 * days ago is registered 90 days ago and keeps the 700 days in up_time; someone who came 66 days
 * ago has 66 in both.
 */
const DAYS_WITH_THE_APP = 90

/** The first two people have the administrator's account and the trial account. */
const staffOf = (accounts: Row[]): Row[] =>
  team.map(([jobNum, name, sex, age, position, residence, since], at) => ({
    jobNum,
    name,
    name_fid: accounts[at]?._id ?? '',
    sex,
    birthday: ago(age),
    telphone: `1300000${jobNum}`,
    selfCertify: [{ name: '身份证', certifyNmu: `0000000000000${jobNum}0`, address: '示例省示例市' }],
    payAccount: [{ payName: '示例银行', usName: name, account: `0000 ${jobNum}` }],
    position,
    residence,
    images: jobNum,
    ...(name === '白霜降' && { state: LEFT }),
    register_date: ago(Math.min(since, DAYS_WITH_THE_APP)),
    up_time: ago(since),
  }))

/**
 * Turns each name into a detail line. Because of these lines Books.write saves the wages one by
 * one as vouchers, and not in a batch.
 */
const extras = (...names: string[]) => rows('productId', ...names.map((name) => [name]))

/**
 * The positions refer to these rows by name, so a new name here must be changed there too.
 */
const wages: Row[] = [
  {
    name: '管理岗',
    type: '管理类',
    salary: 8000,
    minSalary: 8000,
    trySalay: 7000,
    tryMonth: 3,
    detail: extras('满勤额', '通讯补贴'),
  },
  { name: '业务岗', salary: 4000, minSalary: 4500, trySalay: 4000, tryMonth: 2, detail: extras('业务抽成', '车费') },
  { name: '计件岗', salary: 1500, minSalary: 4200, trySalay: 3600, tryMonth: 1, detail: extras('满勤额', '生活补') },
]

const SHIFTS = '早班,中班'

/**
 * The sheets are written in this order, and names must exist before they are used: positions name
 * wages, staff name positions, and leave names staff. Within the positions, the rows of 总经理 and 厂长
 * stand above those that name them as supervisor. The leave of 沈秋分 lies ahead and is still
 * pending, because a request for approval refers to it.
 */
export const staff = (books: Books) => [
  { tbname: 'T_wage', rows: wages },
  sheet(
    'T_position',
    'jobName structureName supervisorName permission wage attendance jobDescribe attDescribe',
    ['总经理', '总经办', '董事长', manager, '管理岗', SHIFTS, '管全厂', '每周六天'],
    ['厂长', '生产部', '总经理', manager, '管理岗', SHIFTS, '排单、品质、人员', '每周六天'],
    ['会计', '财务部', '总经理', accountant, '管理岗', SHIFTS, '收付款、对账、工资', '每周六天'],
    ['业务', '业务部', '总经理', seller, '业务岗', SHIFTS, '接单、跟单、对账', '每周六天，外出先报公出'],
    ['仓管', '仓储部', '厂长', storekeeper, '计件岗', SHIFTS, '收发货、盘点', '每周六天'],
    ['员工', '生产部', '厂长', worker, '计件岗', SHIFTS, '模切、糊盒、包装', '每周六天'],
  ),
  { tbname: 'T_staff', rows: staffOf(books.all('uni-id-users')) },
  sheet(
    'T_holiday',
    'supplier type cause startDate endDate days audit register_date',
    ['罗惊蛰', '2', '回家办事', ago(19, '8:00'), ago(19, '18:00'), '10小时', '1', ago(21, '10:12')],
    ['孟冬至', '8', '去木棉文具送样、对账', ago(6, '14:00'), ago(6, '18:00'), '4小时', '1', ago(7, '17:40')],
    ['沈秋分', '3', '探亲', ahead(9, '8:00'), ahead(12, '8:00'), '3天', '0', ago(1, '12:20')],
  ),
]
