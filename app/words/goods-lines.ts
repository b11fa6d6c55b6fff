/** Columns and card for lines of purchased and of sold goods. */
import { col, hidden, labelledSlot, noPrint, slot, withoutDefaults } from './columns.ts'
import type { CardSlot, Column, TableData } from '#model/table.ts'

const symboColname = ['unitPrice', 'buyPrice'] // no code reads this, but don't delete it
export const putsIntoStock = { symbols: '+', symboColname } satisfies Partial<TableData>
export const takesFromStock = { symbols: '-', symboColname } satisfies Partial<TableData>

/** For goods that are counted in one unit and paid in another, such as steel. Other lines don't show these columns. */
export const conversionColumns = (direction: '入库' | '出库', unit: Partial<Column> = {}): Column[] =>
  withoutDefaults([
    col('formula', '公式', 'textarea', {
      ...noPrint,
      ...hidden,
      placeholder: `输入公式如：${direction}数量/(尺寸*厚度/1000000000000)`,
    }),
    col('conQuantity', `${direction}数量`, 'number', { ...noPrint, ...hidden }),
    col('conUnitPrice', `${direction}单价`, 'digit', { ...noPrint, ...hidden }),
    col('conUnit', `${direction}单位`, 'autocomplete', { ...noPrint, source: ['张', '吨', '平米', '米'], ...unit }),
  ])

export const goodsLineSlots = (name: string, size: string): CardSlot[] => [
  slot('主图', '图片', 'images'),
  slot('主题', name, 'name'),
  slot('图标'),
  slot('分类'),
  slot('其它', size, 'size'),
  labelledSlot('其它', '数量', 'quantity'),
  labelledSlot('其它', '单价', 'unitPrice'),
  labelledSlot('其它', '单位', 'unit'),
  labelledSlot('其它', '金额', 'amount'),
]
