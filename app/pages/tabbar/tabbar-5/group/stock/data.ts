/*
 * Describes the table of shareholders: its columns, its list view and a sample row. Table.ts looks
 * up the amount and ratio columns by id, so renaming one there means changing it here too.
 * ratios.calc.ts takes the first cell of a row for the name, which is why supplier has to stay the
 * first column. The ids and values in defaultData are two parallel lists, so a field added to one
 * needs its value at the same place in the other.
 */
import {
  bookkeeping,
  checks,
  col,
  numberInText,
  labelledSlot,
  locked,
  rows,
  sheet,
  slot,
  typedBefore,
} from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/**
 * Shared by 出资比例 and 分红比例. Both are locked because they are derived: the share of one shareholder
 * depends on the amounts of all the others, so a typed value would no longer fit the totals.
 */
const ratio = { ...numberInText, ...locked, placeholder: '保存后自动算出' }

/** What each shareholder has put into the company, and what he gets out of it. */
export default {
  tbname: 'T_stock',
  closedWithoutRight: true,
  tb_options: {
    tbname: '股份',
    ...sheet(),
    columns: [
      col('supplier', '股东姓名', 'autocomplete', {
        datar: {
          tbname: 'T_groupBook',
          M_action: 'ChaXun',
          matchObj: {},
          projectObj: { p_ids: 0 },
          page: 1,
          pageSize: 20,
        },
      }),
      col('source', '类目', 'autocomplete', typedBefore()),
      col('type', '股东类型', 'autocomplete', typedBefore()),
      col('serialNumber', '流水号', 'text', { funs: [checks.fills('formCodeNumber', { ind: 3 })] }),
      col('names', '名称', 'text'),
      col('fund_number', '出资额', 'number', { defaultVal: 0 }),
      col('dividend_number', '分红额', 'number', { defaultVal: 0 }),
      col('investment_ratio', '出资比例', 'text', ratio),
      col('dividend_ratio', '分红比例', 'text', ratio),
      col('startDate', '生效日期', 'calendar'),
      col('endDate', '失效日期', 'calendar'),
      ...bookkeeping({ uid: { title: '股东ID' } }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '股东姓名', 'supplier'),
      slot('图标', '已用'),
      slot('分类', '股东类型', 'type'),
      labelledSlot('其它', '出资额', 'fund_number'),
      labelledSlot('其它', '分红额', 'dividend_number'),
      labelledSlot('其它', '出资比例', 'investment_ratio'),
      labelledSlot('其它', '分红比例', 'dividend_ratio'),
      labelledSlot('其它', '生效日期', 'startDate'),
    ],
  },
  startsEmpty: true,
  defaultData: rows(
    [
      'supplier',
      'source',
      'type',
      'serialNumber',
      'names',
      'fund_number',
      'dividend_number',
      'investment_ratio',
      'dividend_ratio',
      'startDate',
      'endDate',
    ],
    ['示例股东', '投资', '个人', 'GF21091001', '', 100, 100, 1, 1, 1100000000000, 1900000000000],
  ),
} satisfies TableData
