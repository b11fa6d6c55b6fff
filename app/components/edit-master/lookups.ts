/** Finds the column of a record's number (such as `outNumber`), and prepares the fields that search a table. */
import { heads } from '#app/words/heads.ts'
import type { Column } from '#model/table.ts'
import { placeOf, placesOf } from '#app/tables.ts'
import type { PageData } from '#app/common/data/com.ts'
import { fieldOf } from '#app/fields/index.ts'
import { columnsOf } from '#app/common/record/columns.ts'

export function prepareColumns(fa: PageData) {
  const columns = columnsOf(fa)
  const columnFilledBy = (name: string) => columns.findIndex(({ funs }) => funs?.some((call) => call.name === name))
  if (fa.serialCodeInd === -1) fa.serialCodeInd = columnFilledBy('formCodeNumber')
  if (fa.supplierCodeInd === -1) fa.supplierCodeInd = columnFilledBy('supplierCodeNumber')
  const searchesTable = ({ type, source }: Column) => fieldOf(type).looksUp && !source
  for (const column of columns) if (searchesTable(column)) prepareLookup(column, fa)
}

/** The user's first word is searched in the table's first column, and so on. At `goToURL` he adds a missing record. */
function prepareLookup(column: Column, fa: PageData) {
  const otherPlaces = column.datar?.tbname && column.datar.tbname !== fa.tbname ? placesOf(column.datar.tbname) : []
  if (otherPlaces.length === 1) column.goToURL = `/${otherPlaces[0]!.route}/Edit?id=`
  column.datar ??= { tbname: fa.tbname, M_action: 'ChaXun', matchObj: {}, projectObj: fa.Colr, page: 1, pageSize: 20 }
  const searchedColumns = placeOf(column.datar.tbname ?? '')?.data.tb_options?.columns
  if (!searchedColumns?.length) return
  const [titles, ids] = heads(searchedColumns)
  column.colArr = [titles, ids]
  column.placeholder = `搜:${titles[0]} ${titles[1] ?? ''}...`
}
