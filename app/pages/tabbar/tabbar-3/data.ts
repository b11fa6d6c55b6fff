import { barConfig } from '#model/bar.ts'
import { bookkeeping, col, sheet, slot } from '#model/columns.ts'
import { derived } from '#model/heads.ts'
import type { MenuEntry, TableData } from '#model/table.ts'

/** A tile's page and the option key that says how the page loads; a tap adds the company's id. */
const tile = (type: string, cnName: string, target: string, picture: string): MenuEntry => ({
  type,
  cnName,
  url: `/pages/tabbar/tabbar-5/group/${target}=`,
  src: `static/tabbar_3/${picture}.png`,
  count: 0,
})

/** The tile also stands among the things to do, with the number of open rows of `cardTbname`. */
const toDo = (entry: MenuEntry, cardTbname: string): MenuEntry => ({ ...entry, cardTbname })

const columns = [
  col('username', '用户名', 'text'),
  col('groupname', '集团简称', 'text'),
  col('fullname', '全称', 'text'),
  col('industry', '行业', 'text'),
  col('idea', '理念', 'text'),
  col('telphone', '电话', 'text'),
  col('Other_account', '其它账号', 'text'),
  col('group_url', '网址', 'text'),
  col('proveinfo', '认证信息', 'text'),
  col('stockinfo', '股份信息', 'text'),
  col('address', '地址', 'text'),
  col('status', '状态', 'text'),
  col('main_bit', '是否主要', 'radio'),
  col('city', '城市', 'city'),
  ...bookkeeping({ uid: { title: '创始人id' } }),
]

export default {
  tbname: '',
  inMatrix: false,
  show: '',
  config: barConfig({ fontcolor: '#8a8a8a', img1: '', img2: 'toggle.png', img3: '', share: false, scrollTop: 0 }),
  ...derived(columns),
  tb_options: {
    tbname: '集团',
    ...sheet(),
    columns,
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '用户名', 'username'),
      slot('图标', '', ''),
      slot('分类', '', ''),
      slot('其它', '集团简称', 'groupname'),
    ],
  },
  drawerData: {
    noapp: [
      tile('订单', '客户信息', 'groupBook/List?id', 'kehu'),
      tile('人事', '员工信息', 'personnel/staff/List?id', 'yuangong'),
      tile('人事', '部组设定', 'structure/List?id', 'bumen'),
      tile('人事', '职位', 'personnel/position/List?id', 'gangwei'),
      tile('其它', '股份', 'stock/List?id', 'gufen'),
      tile('人事', '待遇设定', 'personnel/wage/List?id', 'daiyusheding'),
      tile('人事', '其它待遇', 'personnel/otherWage/List?id', 'daiyu1'),
      tile('人事', '考勤班次', 'personnel/attendance/attClass/List?id', 'banci'),
      tile('人事', '考勤维护', 'personnel/attendance/attData/List?id', 'kaoqinweihu'),
      tile('人事', '考勤', 'personnel/attendance/List?id', 'kaoqin'),
      tile('人事', '请假', 'personnel/holiday/List?guId', 'await'),
      tile('人事', '审核', 'personnel/audit/List?guId', 'await'),
      tile('人事', '待审核', 'personnel/audit/ListWaitNo?WaitNoId', 'await'),
      tile('商品', '商品名称', 'production/product/List?id', 'shangpin'),
      tile('商品', '商品入库', 'production/inProduct/List?id', 'ruku'),
      tile('商品', '商品出库', 'production/outProduct/List?id', 'chuku'),
      tile('生产', '工单', 'production/work/List?id', 'jijian'),
      toDo(tile('生产', '未结计件', 'production/work/ListWait?waitId', 'tongji'), 'T_outDetail'),
      tile('财务', '收入', 'finance/inMoney/List?id', 'shoukuan'),
      toDo(tile('财务', '应收汇总', 'finance/inMoney/ListNoEnd?NoEndId', 'yingshou'), 'T_outProduct'),
      tile('财务', '支出', 'finance/outMoney/List?id', 'fukuan'),
      toDo(tile('财务', '应付汇总', 'finance/outMoney/ListNoEnd?NoEndId', 'yingfu'), 'T_inProduct'),
      tile('财务', '借款申请', 'finance/lendMoney/List?guId', 'jiekuan'),
      tile('财务', '报销申请', 'finance/declareMoney/List?guId', 'baoxiao'),
      tile('财务', '薪资结算', 'finance/salary/List?id', 'jiesuan'),
    ],
  },
} satisfies TableData
