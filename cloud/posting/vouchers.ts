/** All kinds of vouchers. These are records with lines, such as deliveries, payments and pay runs. */
import { lineTableAt, ownerOfLines, placeOf, places } from '#app/tables.ts'
import { numberingOf } from '#model/numbers.ts'
import type { Due } from '#model/open-records.ts'
import { hasQuantities, isSign, partnerField, type Sign } from '#model/posting.ts'
import type { Column, TableData } from '#model/table.ts'

export interface Voucher {
  tbname: string
  title: string
  columns: Column[]
  lineTable: string
  lineColumns: Column[]
  /** The table of the items that the lines name, such as goods, debts to pay, or the people of a pay run. */
  itemTable: string
  /** Whether a line's quantity raises or lowers the `existCount` of its item. For goods, `existCount` is the stock. */
  sign?: Sign
  /** Set if the lines settle debts or pay piece work. It names the item's field with the full amount or quantity. */
  due?: Due
  /** Set if all debts on the lines must be those of one customer or supplier. It names the field with his id. */
  partnerField?: string
  withoutPartner?: boolean
  storedLinesCanBeDeleted?: boolean
  payMonthField?: string
  movesCash?: boolean
  isPieceWork?: boolean
}

export function voucherFrom(table: TableData, lines: TableData): Voucher {
  const { tbname: title, columns } = table.tb_options!
  const lineColumns = lines.tb_options!.columns
  const itemTable = (columnOf(columns, 'cardObj') ?? columnOf(columns, 'cardArray'))?.cardTbname ?? ''
  const itemPlace = placeOf(itemTable)
  const paysVouchersOrLines = Boolean(itemPlace && (lineTableAt(itemPlace.route) || ownerOfLines(itemPlace)))
  const hasDueAmount = itemPlace?.data.tb_options?.columns.some(({ id }) => id === 'dueAmount')
  return {
    tbname: table.tbname,
    title,
    columns,
    lineTable: lines.tbname,
    lineColumns,
    itemTable,
    sign: isSign(lines.symbols) && hasQuantities(lineColumns) ? lines.symbols : undefined,
    due: paysVouchersOrLines ? (hasDueAmount ? 'dueAmount' : 'quantity') : undefined,
    partnerField: partnerField(columns, itemPlace?.data.tb_options?.columns),
    withoutPartner: table.withoutPartner,
    storedLinesCanBeDeleted: table.storedLinesCanBeDeleted,
    payMonthField: table.payMonthField,
    movesCash: table.movesCash,
    isPieceWork: table.isPieceWork,
  }
}

const columnOf = (columns: Column[], type: string) => columns.find((column) => column.type === type)

export const vouchers: Voucher[] = places.flatMap(({ route, data }) => {
  const lines = lineTableAt(route)
  return data.tbname && lines ? [voucherFrom(data, lines)] : []
})

export const voucherOf = (tbname: string): Voucher | undefined => vouchers.find((one) => one.tbname === tbname)

/** The field with the id of the customer, supplier, worker or (in pay runs) department that the first column names. */
export const partnerOf = ({ columns }: Pick<Voucher, 'columns'>) => `${columns[0]!.id}_fid`

/** Fields to index: `keys` to find records by, and `numbers` to find the greatest number in use. */
export function searchedFields(tbname: string): { keys: string[]; numbers?: string[] } {
  const voucher = voucherOf(tbname)
  if (!voucher) return { keys: vouchers.some(({ lineTable }) => lineTable === tbname) ? ['productId'] : [] }
  const numbered = voucher.columns.filter(numberingOf)
  return {
    keys: [partnerOf(voucher), ...numbered.map(({ id }) => id)],
    numbers: numbered.filter((column) => numberingOf(column)!.name === 'formCodeNumber').map(({ id }) => id),
  }
}

/**
 * Returns the tables of those lines that change records of `tbname`. For example, the lines of incoming and outgoing
 * deliveries change the stock of goods.
 */
export const lineTablesOn = (tbname: string): string[] => [
  ...new Set(vouchers.filter(({ itemTable, sign }) => sign && itemTable === tbname).map(({ lineTable }) => lineTable)),
]
