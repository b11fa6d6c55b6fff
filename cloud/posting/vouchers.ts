/** Vouchers are records with lines: deliveries, payments, piece work, pay runs. Describes what a save of each moves. */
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
  /** The table of what the lines name: goods, deliveries to settle, or delivered pieces to pay. */
  itemTable: string
  /** Whether a line's quantity raises or lowers the stock. Without a sign the lines move nothing. */
  sign?: Sign
  /** Where the lines settle debts or pay pieces: the field that says how much is due. */
  due?: Due
  /** The field with the partner, where the lines may settle only his debts. */
  settlesWith?: string
  withoutPartner?: boolean
  /** Users can delete stored lines, since these have moved nothing. */
  linesCanGo?: boolean
  /** The field with the month of a pay run. */
  onceAMonth?: string
  movesCash?: boolean
  isPieceWork?: boolean
}

export function voucherFrom(table: TableData, lines: TableData): Voucher {
  const { tbname: title, columns } = table.tb_options!
  const lineColumns = lines.tb_options!.columns
  const itemTable = (columnOf(columns, 'cardObj') ?? columnOf(columns, 'cardArray'))?.cardTbname ?? ''
  const itemPlace = placeOf(itemTable)
  const isSettled = Boolean(itemPlace && (lineTableAt(itemPlace.route) || ownerOfLines(itemPlace)))
  const isOwed = itemPlace?.data.tb_options?.columns.some(({ id }) => id === 'dueAmount')
  return {
    tbname: table.tbname,
    title,
    columns,
    lineTable: lines.tbname,
    lineColumns,
    itemTable,
    sign: isSign(lines.symbols) && hasQuantities(lineColumns) ? lines.symbols : undefined,
    due: isSettled ? (isOwed ? 'dueAmount' : 'quantity') : undefined,
    settlesWith: partnerField(columns, itemPlace?.data.tb_options?.columns),
    withoutPartner: table.withoutPartner,
    linesCanGo: table.linesCanGo,
    onceAMonth: table.onceAMonth,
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

/** The field with the id of the customer, supplier or worker whom a voucher is about. */
export const partnerOf = ({ columns }: Pick<Voucher, 'columns'>) => `${columns[0]!.id}_fid`

/** The fields that need an index, since each save searches by them. */
export function searchedFields(tbname: string): { keys: string[]; numbers?: string[] } {
  const voucher = voucherOf(tbname)
  if (!voucher) return { keys: vouchers.some(({ lineTable }) => lineTable === tbname) ? ['productId'] : [] }
  const numbered = voucher.columns.filter(numberingOf)
  return {
    keys: [partnerOf(voucher), ...numbered.map(({ id }) => id)],
    numbers: numbered.filter((column) => numberingOf(column)!.name === 'formCodeNumber').map(({ id }) => id),
  }
}

/** The tables with lines that move the stock of this table's goods, or settle its debts, or pay its pieces. */
export const lineTablesOn = (tbname: string): string[] => [
  ...new Set(vouchers.filter(({ itemTable, sign }) => sign && itemTable === tbname).map(({ lineTable }) => lineTable)),
]
