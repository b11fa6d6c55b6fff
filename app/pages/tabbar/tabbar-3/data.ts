import { barConfig } from '#app/words/bar.ts'
import { bookkeeping, col, sheet, slot } from '#app/words/columns.ts'
import { headsAndFields } from '#app/words/heads.ts'
import type { TileTab } from '#app/words/menus.ts'
import type { Own } from '#model/page.ts'
import type { MenuEntry, TableData } from '#model/table.ts'

/** `target` is a page with its option, such as "stock/List?id". A tap on the tile adds the company's id. */
const tile = (type: TileTab, cnName: string, target: string, picture: string): MenuEntry => ({
  type,
  cnName,
  url: `/pages/tabbar/tabbar-5/group/${target}=`,
  src: `static/${picture}`,
  count: 0,
})

/** A tile that counts the open rows of `cardTbname`. The home tab shows it, too, among the things to do. */
const toDo = (entry: MenuEntry, cardTbname: string): MenuEntry => ({ ...entry, cardTbname })

/** No page shows these columns: the workbench has only tiles. */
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
  show: '',
  config: barConfig({ fontcolor: '#8a8a8a', img1: '', img2: 'toggle.png', img3: '', share: false, scrollTop: 0 }),
  ...headsAndFields(columns),
  tb_options: {
    tbname: '集团',
    ...sheet(),
    columns,
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '用户名', 'username'),
      slot('图标'),
      slot('分类'),
      slot('其它', '集团简称', 'groupname'),
    ],
  },
  drawerData: {
    noapp: [
      tile('订单', '客户信息', 'groupBook/List?id', 'tabbar_3/kehu.png'),
      tile('人事', '员工信息', 'personnel/staff/List?id', 'tabbar_3/yuangong.png'),
      tile('人事', '部组设定', 'structure/List?id', 'tabbar_3/bumen.png'),
      tile('人事', '职位', 'personnel/position/List?id', 'tabbar_3/gangwei.png'),
      tile('其它', '股份', 'stock/List?id', 'tabbar_3/gufen.png'),
      tile('人事', '待遇设定', 'personnel/wage/List?id', 'tabbar_3/daiyusheding.png'),
      tile('人事', '其它待遇', 'personnel/otherWage/List?id', 'tabbar_3/daiyu1.png'),
      tile('人事', '考勤班次', 'personnel/attendance/attClass/List?id', 'tabbar_3/banci.png'),
      tile('人事', '考勤维护', 'personnel/attendance/attData/List?id', 'tabbar_3/kaoqinweihu.png'),
      tile('人事', '考勤', 'personnel/attendance/List?id', 'tabbar_3/kaoqin.png'),
      tile('人事', '请假', 'personnel/holiday/List?guId', 'tabbar_3/await.png'),
      tile('人事', '审核', 'personnel/audit/List?guId', 'tabbar_3/await.png'),
      tile('人事', '待审核', 'personnel/audit/ListWaitNo?WaitNoId', 'tabbar_3/await.png'),
      tile('商品', '商品名称', 'production/product/List?id', 'tabbar_3/shangpin.png'),
      tile('商品', '商品入库', 'production/inProduct/List?id', 'tabbar_3/ruku.png'),
      tile('商品', '商品出库', 'production/outProduct/List?id', 'tabbar_3/chuku.png'),
      tile('生产', '工单', 'production/work/List?id', 'tabbar_3/jijian.png'),
      toDo(tile('生产', '未结计件', 'production/work/ListWait?waitId', 'tabbar_3/tongji.png'), 'T_outDetail'),
      tile('财务', '收入', 'finance/inMoney/List?id', 'tabbar_3/shoukuan.png'),
      toDo(tile('财务', '应收汇总', 'finance/inMoney/ListNoEnd?NoEndId', 'tabbar_3/yingshou.png'), 'T_outProduct'),
      tile('财务', '支出', 'finance/outMoney/List?id', 'tabbar_3/fukuan.png'),
      toDo(tile('财务', '应付汇总', 'finance/outMoney/ListNoEnd?NoEndId', 'tabbar_3/yingfu.png'), 'T_inProduct'),
      tile('财务', '借款申请', 'finance/lendMoney/List?guId', 'tabbar_3/jiekuan.png'),
      tile('财务', '报销申请', 'finance/declareMoney/List?guId', 'tabbar_3/baoxiao.png'),
      tile('财务', '薪资结算', 'finance/salary/List?id', 'tabbar_3/jiesuan.png'),
    ],
  },
} satisfies TableData & Own<'show'>
