/** Labels and choices for the popup with the settings of a column. */
import { dataSource, valueTypes } from '#app/words/value-types.ts'

/**
 * Turns pairs into entries: ['是', true] becomes { name: '是', value: true }.
 */
const choice = (...items: [name: string, value: unknown][]) => items.map(([name, value]) => ({ name, value }))
/**
 * A space rather than an empty text, so it counts as true in a condition.
 */
const TYPED_BY_USER = ' '

/**
 * A function, so that each setting gets a list of its own and a change to one leaves the others
 * alone.
 */
const yesNo = () => choice(['是', true], ['否', false])

/**
 * `nameMap` and `valMap` share their keys where a setting has both. The entries of `items` carry
 * `_id` instead of `value`.
 */
export const popupCN = {
  nameMap: {
    name: '列标',
    align: '对齐',
    type: '列类型',
    isEdit: '允许修改',
    isRemove: '允许删除',
    isDefault: '默认值',
    dataConfig: '下拉源',
    candidates: '下拉选项',
    title: '列名',
    width: '列宽',
    id: '表字段',
    isPrint: '允许打印',
    source: '下拉选项',
    readOnly: '只读',
    hidden: '隐藏',
    valueType: '值类型',
    valueCheck: '数值校验',
    defaultVal: '默认值',
  },
  valMap: {
    title: TYPED_BY_USER,
    width: TYPED_BY_USER,
    isPrint: yesNo(),
    isEdit: yesNo(),
    readOnly: yesNo(),
    hidden: yesNo(),
    id: TYPED_BY_USER,
    align: choice(['靠左', 'left'], ['居中', 'center'], ['靠右', 'right']),
    valueType: valueTypes(),
    defaultVal: TYPED_BY_USER,
    valueCheck: [] as unknown[],
    source: [] as unknown[],
    dataConfig: dataSource(),
    items: [
      { name: '否', _id: '1000' },
      { name: '是', _id: '1001' },
    ],
  },
}
