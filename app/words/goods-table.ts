/** A company's goods, for catalogue and stock-taking. Users can sell more than the stock unless `isStatistics` is 1. */
import { bookkeeping, choices, col, labelledSlot, noPrint, editable, sheet, shown, slot } from './columns.ts'
import { headsAndFields } from './heads.ts'
import { placeholderMenu } from './menus.ts'
import type { Column, TableData } from '#model/table.ts'

/**
 * Every call builds a new list, so `goodsTable` can hand it to several places of its result
 * without sharing it with another table. The order here is also the order of the heads: `name`
 * gets index 0 and `brand` index 1. The default '0' of `isStatistics` has to equal one of the
 * values given to `choices`, here that of 否.
 */
const goodsColumns = (): Column[] => [
  col('name', '名称', 'autocomplete'),
  col('brand', '描述', 'autocomplete'),
  col('size', '尺寸', 'autocomplete', { defaultVal: '1194*889' }),
  col('height', '厚度', 'autocomplete', { defaultVal: '250' }),
  col('color', '颜色', 'autocomplete', { defaultVal: '白' }),
  col('unit', '单位', 'autocomplete', { defaultVal: '张' }),
  col('buyPrice', '采购价', 'number', { ...noPrint, defaultVal: 1 }),
  col('unitPrice', '销售价', 'number', { ...noPrint, defaultVal: 1.5 }),
  col('isStatistics', '是否统计', 'radioGroup', {
    ...noPrint,
    defaultVal: '0',
    items: choices({ 是: '1', 否: '0' }),
  }),
  col('classify', '分类', 'autocomplete', { ...noPrint, defaultVal: '默认', source: [] }),
  col('existCount', '存量', 'number', { ...noPrint, defaultVal: 0 }),
  ...bookkeeping({
    images: editable,
    up_time: shown,
    register_ip: noPrint,
  }),
]

/**
 * `displayName` becomes only the inner `tb_options.tbname`. The outer `tbname` stays T_Product
 * whatever the caller passes.
 */
export const goodsTable = (displayName: string) => {
  // The heads and the sheet must come from the same list, or titles and fields would no longer
  // match. For the first column, `headsAndFields` gives the title 名称, the id `name`, the index 0,
  // an empty text in `Col` and a 1 in `Colr`.
  const columns = goodsColumns()
  return {
    tbname: 'T_Product',
    blocksCompanyDeletion: 'N种商品',
    hiddenFromVisitors: ['buyPrice'],
    // with these columns another firm can import the exported list as it is
    exportsToo: ['buyPrice', 'unitPrice', 'isStatistics', 'classify', 'existCount'],
    cardNumBoxshow: true,
    pickersSortBy: 'moved_time',
    purchasesIn: 'T_inDetail',
    icon: [
      ['lucency.png', 'pen1.png', 'gantanhao.png'],
      ['#ffffff', '#61A706', '#ff0000'],
    ],
    ...headsAndFields(columns),
    drawerData: placeholderMenu(),
    tb_options: {
      tbname: displayName,
      ...sheet(),
      columns,
      listMode: [
        slot('主图', '图片', 'images'),
        slot('主题', '名称', 'name'),
        slot('数字图标', '是否统计', 'isStatistics'),
        slot('分类', '分类', 'classify'),
        labelledSlot('其它', '描述', 'brand'),
        labelledSlot('其它1', '尺寸', 'size'),
        labelledSlot('其它2', '厚度', 'height'),
        labelledSlot('其它3', '颜色', 'color'),
        labelledSlot('其它4', '存量', 'existCount'),
        labelledSlot('其它4', '单位', 'unit'),
        labelledSlot('其它4', '采购价', 'buyPrice'),
        labelledSlot('其它4', '销售价', 'unitPrice'),
        labelledSlot('其它4', '创建时间', 'up_time'),
      ],
    },
  } satisfies TableData
}
