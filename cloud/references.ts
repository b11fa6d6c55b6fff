/** How records refer to each other. Records in use can't be deleted, and none may refer to another company's record. */
import { isFirstOfItsTable, placeOf, places } from '#app/tables.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Column } from '#model/table.ts'

/** A column by which records of `tbname` refer to records of `target`: they keep the ids in `field`. */
export interface Reference {
  tbname: string
  title: string
  column: Column
  field: string
  target: string
  /** Empty if the column refers to one table. Otherwise it finds the records that refer to `target`. */
  among: Filter
  preventsDeletion: boolean
}

/** Users' private records, accounts, and the administrator's tables belong to no company. */
const belongsToCompany = (tbname: string) => {
  const { data } = placeOf(tbname) ?? {}
  return data?.mainID !== 'uid' && data?.rights !== 'administrator'
}

const companyTables = places
  .filter((place) => isFirstOfItsTable(place) && place.data.tb_options && belongsToCompany(place.data.tbname))
  .map(({ data }) => data.tbname.trim())

const fieldFor: Record<string, (column: Column) => string> = {
  selSupplier: ({ id }) => `${id}_fid`,
  selSupplierArr: ({ id }) => `${id}_fids`,
  autocomplete: ({ id }) => `${id}_fid`,
  cardObj: ({ id }) => id,
}

/** Most columns refer to one table. An approval can refer to any table of a company, and contains that table's name. */
function tablesReferredBy({
  type,
  selTbname,
  datar,
  cardTbname,
  cardTbnameIn,
}: Column): [tbname: string, among: Filter][] {
  if (!fieldFor[type]) return []
  if (cardTbnameIn) return companyTables.map((tbname) => [tbname, { [cardTbnameIn]: tbname }])
  const named = type === 'cardObj' ? cardTbname : (selTbname ?? datar?.tbname)
  return named && placeOf(named) && belongsToCompany(named) ? [[named, {}]] : []
}

/** If only approvals and combo boxes refer to a record, the user can delete it. */
const preventsDeletion = ({ type, blocksDeletion, cardTbnameIn }: Column, named: string) =>
  Boolean(blocksDeletion) || (type !== 'autocomplete' && !cardTbnameIn && placeOf(named)?.data.keptInUse !== undefined)

/** Several folders of `app/pages/` may describe the same table, each with references of its own. */
export const references: Reference[] = places.flatMap(({ data: { tbname, tb_options } }) =>
  tbname && belongsToCompany(tbname)
    ? tb_options!.columns.flatMap((column) =>
        tablesReferredBy(column).map(([target, among]) => ({
          tbname: tbname.trim(),
          title: tb_options!.tbname,
          column,
          target,
          among,
          field: fieldFor[column.type]!(column),
          preventsDeletion: preventsDeletion(column, target),
        })),
      )
    : [],
)

export const referencesTo = (tbname: string) => references.filter(({ target }) => target === tbname)
export const referencesIn = (tbname: string) => references.filter((one) => one.tbname === tbname)

export const referredIds = (record: Doc, { field }: Reference): string[] =>
  [record[field]].flat().filter((id) => typeof id === 'string' && id !== '')
