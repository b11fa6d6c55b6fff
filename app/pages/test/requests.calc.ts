/**
 * The test page sends these two requests to the server, as a program outside the app would. `change` names a delivery
 * that does not exist, so nothing is changed.
 */
import { emptyRecord } from '#app/words/heads.ts'
import { goodsTable } from '#app/words/goods-table.ts'
import delivery from '../allocation/detail/data.ts'

export const search = {
  tbname: 'T_structure',
  projectObj: '{structureName:1,_id:0}',
  matchObj: '{structureName:"行政部"}',
  M_action: 'ChaXun',
}

const TIME = 1_700_000_000_000
const goods = emptyRecord(goodsTable('').tb_options.columns)
const line = emptyRecord(delivery.tb_options.columns)

const detail = ['牛皮纸', '白卡纸', '灰板纸', '珠光纸', '手提袋', '茶叶盒'].map((name, at) => ({
  ...line,
  productId: { ...goods, _id: `sample-goods-${at + 1}`, name, unit: '张', unitPrice: 1.5, existCount: 100 },
  quantity: at + 1,
  unitPrice: 1.5,
  unit: '张',
  amount: (at + 1) * 1.5,
  register_date: TIME,
  up_time: TIME,
}))

export const change = {
  tbname: 'T_outProduct',
  contentObj: { detail, existCount: 100, up_time: TIME },
  matchObj: { _id: '6b0000000000000000000001', gid: '6b0000000000000000000002' },
  M_action: 'XiuGai',
}
