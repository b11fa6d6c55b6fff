/** Which records name which others: it all follows from the tables' descriptions. */
import { placeOf, places } from '#app/tables.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Column } from '#model/table.ts'

export interface Reference {
  /** The table whose records name others, by the name that people know it by. */
  tbname: string
  title: string
  /** The column, and the field beside it that holds the ids. */
  column: Column
  field: string
  /** The table whose records are named. */
  names: string
  /** The other records of the table name those of other tables. */
  among: Filter
  /** What is named is not deleted. */
  holds: boolean
}

/** A person's own records, accounts, and what the administrator keeps belong to no company. */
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

/** What a column names: one table, or any, by a word in the record itself. */
function namedBy({ type, selTbname, datar, cardTbname, cardTbnameIn }: Column): [tbname: string, among: Filter][] {
  if (!fieldFor[type]) return []
  if (cardTbnameIn) return companyTables.map((tbname) => [tbname, { [cardTbnameIn]: tbname }])
  const named = type === 'cardObj' ? cardTbname : (selTbname ?? datar?.tbname)
  return named && placeOf(named) && isCompanys(named) ? [[named, {}]] : []
}

/** A combo box only suggests names, and a record that can name anything is about what it names. */
const isHeld = ({ type, holds, cardTbnameIn }: Column, named: string) =>
  Boolean(holds) || (type !== 'autocomplete' && !cardTbnameIn && placeOf(named)?.data.keptInUse !== undefined)

/** Several directories may describe one table, and name other things by the same field. */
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

/** The ids that a record holds there. */
export const idsIn = (record: Doc, { field }: Reference): string[] =>
  [record[field]].flat().filter((id) => typeof id === 'string' && id !== '')
