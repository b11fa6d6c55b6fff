/*
 * Describes the table T_otherWage as plain data: the columns of its form, the slots of its list
 * cards and the rows it starts with. The three parts are tied together only by field ids, so a
 * renamed column has to be renamed in `listMode`, in the heading row of `defaultData` and in
 * `hiddenFromVisitors` too. Each starting row gives its values in the order of that heading row:
 * 工龄奖 has 500 as `unitPrice` per year and 200 as `addUnitPrice` per year.
 */
import { bookkeeping, col, labelledSlot, rows, sheet, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/**
 * The choices for both `unit` and `addUnit`. Each column spreads them into an array of its own, so
 * changing the list of one column leaves the other alone.
 */
const units = ['按比例', '按月', '按年', '一次', '按人', '按时']
/** New records get this end date, 2030-09-29. */
const endDate = 1916879942000

/** Commissions and allowances, which wage schemes name in their lines. */
export default {
  tbname: 'T_otherWage',
  closedWithoutRight: true,
  hiddenFromVisitors: ['unitPrice', 'addUnitPrice'],
  tb_options: {
    tbname: '其它待遇',
    ...sheet(),
    columns: [
      col('name', '待遇名称', 'text'),
      col('unitPrice', '数额', 'number', { defaultVal: 0, hint: '只有“业务抽成”自动计入工资' }),
      col('unit', '结算单位', 'autocomplete', { defaultVal: '按月', source: [...units] }),
      col('endDate', '截止日期', 'calendar', { defaultVal: endDate, hint: '只作提醒，不影响工资' }),
      col('addUnitPrice', '递增数额', 'number', { defaultVal: 0, hint: '只作记录，不计入工资' }),
      col('addUnit', '递增单位', 'autocomplete', { defaultVal: '按月', source: [...units] }),
      ...bookkeeping(),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '待遇名称', 'name'),
      slot('图标', '已用'),
      slot('分类'),
      labelledSlot('其它', '数额', 'unitPrice'),
      labelledSlot('其它', '结算单位', 'unit'),
      labelledSlot('其它', '截止日期', 'endDate'),
      labelledSlot('其它', '递增数额', 'addUnitPrice'),
      labelledSlot('其它', '递增单位', 'addUnit'),
    ],
  },
  // the pay run finds the sales commission by its name "业务抽成"
  defaultData: rows(
    ['name', 'unitPrice', 'unit', 'endDate', 'addUnitPrice', 'addUnit'],
    ['管理抽成', 0.025, '按比例', endDate, 0.01, ''],
    ['业务抽成', 0.026, '按月', endDate, '', ''],
    ['跟单抽成', 0.027, '按月', endDate, '', ''],
    ['计时', 10, '按时', endDate, '', ''],
    ['计件', 0.25, '按比例', endDate, '', ''],
    ['单量奖', '0', '其它', endDate, '', ''],
    ['团队奖', '0', '其它', endDate, '', ''],
    ['品质奖', '0', '其它', endDate, '', ''],
    ['工龄奖', 500, '按年', endDate, 200, '按年'],
    ['满勤额', 200, '按月', endDate, '', ''],
    ['生活补', 100, '按月', endDate, '', ''],
    ['厂补', 200, '按月', endDate, '', ''],
    ['房补', 200, '按月', endDate, '', ''],
    ['通讯补贴', 100, '按月', endDate, '', ''],
    ['车费', 500, '一次', endDate, '', ''],
    ['介绍费', 200, '按人', endDate, '', ''],
  ),
} satisfies TableData
