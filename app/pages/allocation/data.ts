/*
 * Gives the pages of this folder a menu of column settings, together with their paging values,
 * rights, bar and tools. Each menu entry pairs a label with the key of a setting. Settings with
 * fixed answers carry these as name and value pairs, the others an empty string. The object is
 * built once, when the module loads, so all importers share it.
 */
import { barConfig } from '#app/words/bar.ts'
import { sexIcon } from '#app/words/person.ts'
import { FILE_LIMIT } from '#model/files.ts'
import { ALL_RIGHTS } from '#model/rights.ts'
import type { Own } from '#model/page.ts'
import type { TableData } from '#model/table.ts'
import { tools } from '#app/words/tools.ts'
import { dataSource, valueTypes } from '#app/words/value-types.ts'

type Choice = { name: string; value: string | boolean }

/**
 * Without `items` the entry holds '' and not an empty list, so code that reads it must allow for
 * both.
 */
const attribute = (name: string, value: string, items: Choice[] | '' = '') => ({ name, value, items })

/**
 * The key becomes the label: `{ 靠左: 'left' }` gives `{ name: '靠左', value: 'left' }`, in the order
 * written.
 */
const choice = (values: Record<string, string>): Choice[] =>
  Object.entries(values).map(([name, value]) => ({ name, value }))

/**
 * The values are real booleans, not strings. Each call makes a new list, so no two settings share
 * one.
 */
const yesOrNo = (): Choice[] => [
  { name: '是', value: true },
  { name: '否', value: false },
]

/** The settings that a column can have, for the pages of this folder. No other page leads to them yet. */
export default {
  tbname: '',
  menuVal: [
    attribute('列标', 'name'),
    attribute('列名', 'title'),
    attribute('列宽', 'width'),
    attribute('数值校验', 'valueCheck'),
    attribute('默认值', 'defaultVal'),
    attribute('对齐', 'align', choice({ 靠左: 'left', 居中: 'center', 靠右: 'right' })),
    // attributes.calc.ts adds the types
    attribute('列类型', 'type'),
    attribute('允许修改', 'isEdit', yesOrNo()),
    attribute('允许删除', 'isRemove', yesOrNo()),
    attribute('允许打印', 'isPrint', yesOrNo()),
    attribute('只读', 'readOnly', yesOrNo()),
    attribute('隐藏', 'hidden', yesOrNo()),
  ],
  valueType: valueTypes(),
  dataConfig: dataSource(),
  M_action: 'ChaXun',
  page: 1,
  pageSize: 10,
  isLoad: 'loading',
  mainID: 'gid',
  dropId: { gid: '' },
  disabled: false,
  show: false,
  url: '',
  torage: '',
  detail: '',
  quote: '',
  optionid: '',
  limit: { Count: 3, Size: FILE_LIMIT, route: '../../../../' },
  permission: { ...ALL_RIGHTS },
  config: barConfig({ color: '#8a8a8a', rightIcon: 'gear-filled', share: false, scrollTop: 0 }),
  tool: tools('save'),
  icon: sexIcon(),
} satisfies TableData &
  Own<
    | 'menuVal'
    | 'valueType'
    | 'dataConfig'
    | 'page'
    | 'pageSize'
    | 'isLoad'
    | 'disabled'
    | 'show'
    | 'url'
    | 'torage'
    | 'detail'
    | 'quote'
    | 'optionid'
    | 'limit'
  >
