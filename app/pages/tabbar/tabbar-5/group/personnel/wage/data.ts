import { bookkeeping, checks, col, empty, labelledSlot, rows, sheet, shown, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/** Wage schemes. The pay run pays each worker by the scheme of his position. */
export default {
  tbname: 'T_wage',
  closedWithoutRight: true,
  withoutPartner: true,
  storedLinesCanBeDeleted: true,
  hiddenFromVisitors: ['salary', 'minSalary', 'trySalay'],
  tb_options: {
    tbname: '待遇',
    ...sheet(),
    columns: [
      col('name', '待遇名称', 'text', { funs: [checks.isNotEmpty(), checks.isNoRepeat()] }),
      col('source', '类目', 'autocomplete', { hidden: true, defaultVal: '无', source: ['无', '', '', ''] }),
      col('type', '类别', 'autocomplete', { hidden: true, defaultVal: '默认', source: ['管理类', '默认', '', ''] }),
      col('salary', '固薪', 'number', { funs: [checks.isNotEmpty()] }),
      col('minSalary', '保底薪资', 'number', { funs: [checks.isNotEmpty()] }),
      col('trySalay', '试用薪资', 'number', { hint: '只作记录，试用期也按固薪计' }),
      col('tryMonth', '试用期(月)', 'number'),
      col('detail', '其它待遇', 'cardArray', {
        cardTbname: 'T_otherWage',
        hint: '只有“业务抽成”自动计入工资，其它的请在结算明细中填写',
      }),
      ...bookkeeping({ up_time: shown, uid: false, lid: empty }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '待遇名称', 'name'),
      slot('图标', '已用'),
      slot('分类', '类别', 'type'),
      labelledSlot('其它', '类目', 'source'),
      labelledSlot('其它', '固薪', 'salary'),
      labelledSlot('其它', '保底薪资', 'minSalary'),
      labelledSlot('其它', '试用薪资', 'trySalay'),
      labelledSlot('其它', '试用期(月)', 'tryMonth'),
      labelledSlot('其它', '其它待遇', 'detail'),
    ],
  },
  defaultData: rows(
    ['name', 'source', 'type', 'salary', 'minSalary', 'trySalay', 'tryMonth', 'detail'],
    ['底薪+提成', '管理', '管理类', 2000, 3000, 2800, 1, ''],
  ),
} satisfies TableData
