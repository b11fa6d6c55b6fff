/** Which tables refer to which others, so that the server keeps records that others need, and refuses foreign ones. */
import { placeOf, places } from '#app/tables.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Column } from '#model/table.ts'

export interface Reference {
  /** The table whose records refer to others, and its title. */
  tbname: string
  title: string
  /** The column with the names, and the field beside it with the ids. */
  column: Column
  field: string
  /** The table that it refers to. */
  names: string
  /** Only the records that it finds refer to that table: in some columns each record names the table itself. */
  among: Filter
  /** A record that is referred to can't be deleted. */
  holds: boolean
}

/** Users' private records, accounts, and the administrator's tables belong to no company. */
const isCompanys = (tbname: string) => {
  const { data } = placeOf(tbname) ?? {}
  return data?.mainID !== 'uid' && data?.rights !== 'administrator'
}

const companyTables = places
  .filter((place) => place === placeOf(place.data.tbname) && place.data.tb_options && isCompanys(place.data.tbname))
  .map(({ data }) => data.tbname.trim())

const fieldFor: Record<string, (column: Column) => string> = {
  selSupplier: ({ id }) => `${id}_fid`,
  selSupplierArr: ({ id }) => `${id}_fids`,
  autocomplete: ({ id }) => `${id}_fid`,
  cardObj: ({ id }) => id,
}

/** The tables that a column refers to: one, or any table of a company, which a field of the record then names. */
function namedBy({ type, selTbname, datar, cardTbname, cardTbnameIn }: Column): [tbname: string, among: Filter][] {
  if (!fieldFor[type]) return []
  if (cardTbnameIn) return companyTables.map((tbname) => [tbname, { [cardTbnameIn]: tbname }])
  const named = type === 'cardObj' ? cardTbname : (selTbname ?? datar?.tbname)
  return named && placeOf(named) && isCompanys(named) ? [[named, {}]] : []
}

/**
 * Whether a record can't be deleted while this column refers to it: its table has `keptInUse`, or the column `holds`.
 * Otherwise a combo box, which only suggests names, and an approval, which can be about any table, hold no record.
 */
const isHeld = ({ type, holds, cardTbnameIn }: Column, named: string) =>
  Boolean(holds) || (type !== 'autocomplete' && !cardTbnameIn && placeOf(named)?.data.keptInUse !== undefined)

/** Several folders of `app/pages/` may describe the same table, each with references of its own. */
export const references: Reference[] = places.flatMap(({ data: { tbname, tb_options } }) =>
  tbname && isCompanys(tbname)
    ? tb_options!.columns.flatMap((column) =>
        namedBy(column)
          .filter(([names]) => names !== tbname || column.type !== 'autocomplete')
          .map(([names, among]) => ({
            tbname: tbname.trim(),
            title: tb_options!.tbname,
            column,
            names,
            among,
            field: fieldFor[column.type]!(column),
            holds: isHeld(column, names),
          })),
      )
    : [],
)

export const referencesTo = (tbname: string) => references.filter(({ names }) => names === tbname)
export const referencesIn = (tbname: string) => references.filter((one) => one.tbname === tbname)

/** The ids of the records to which a record refers by this column. */
export const idsIn = (record: Doc, { field }: Reference): string[] =>
  [record[field]].flat().filter((id) => typeof id === 'string' && id !== '')
