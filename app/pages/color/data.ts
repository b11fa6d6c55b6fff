/*
 * Describes the colour table: its columns, their places in a list row, and the headings and fields
 * derived from them. `columns` is built first, since the table options and `headsAndFields` both
 * read it, and a column added there reaches both.
 */
import { bookkeeping, col, labelledSlot, sheet, slot, withoutLinks } from '#app/words/columns.ts'
import { headsAndFields } from '#app/words/heads.ts'
import { placeholderMenu } from '#app/words/menus.ts'
import type { TableData } from '#model/table.ts'

/**
 * The hex and RGB examples are the same colour: 2C, 52 and 34 are 44, 82 and 52 in decimal.
 * `images` and `files` stand after the spread, so they win over equal keys in `withoutLinks`.
 */
const columns = [
  col('colorCode', '色码', 'text', { placeholder: '如 #2C5234' }),
  col('pantoneC', '潘通号', 'text', { placeholder: '如 357C' }),
  col('labValue', 'LAB值', 'text', { placeholder: '如 31,-21,13' }),
  col('rgbValue', 'RGB值', 'text', { placeholder: '如 44,82,52' }),
  col('cmykValue', 'CMYK值', 'text', { placeholder: '如 46,0,37,68' }),
  col('selfName', '自定义名', 'text'),
  col('cnName', '中文名', 'text'),
  col('name', '颜色名', 'text'),
  ...bookkeeping({ ...withoutLinks, images: false, files: false }),
]

/** A colour chart in the administrator's menu. Colour fields offer another one, `color-picker/colors.ts`. */
export default {
  tbname: 'T_color',
  rights: 'members',
  tb_options: {
    tbname: '颜色',
    ...sheet(),
    columns,
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '潘通号', 'pantoneC'),
      slot('图标'),
      slot('分类', '色码', 'colorCode'),
      labelledSlot('列6', 'RGB值', 'rgbValue'),
      labelledSlot('其它', 'CMYK值', 'cmykValue'),
      labelledSlot('列6', '颜色名', 'name'),
      labelledSlot('其它', '中文名', 'cnName'),
      slot('其它', '更新时间', 'up_time'),
    ],
  },
  ...headsAndFields(columns),
  drawerData: placeholderMenu(),
} satisfies TableData
