/** The rights that follow from how a table is described. */
import { ownerOfLines, placeOf, placesOf } from '#app/tables.ts'
import { companiesWhere, either, nobody, owner, position, type Policy, type Rule } from './policy.ts'
import { rightsOf } from '#model/rights.ts'

export const CLOSED: Policy = { read: nobody, add: nobody, edit: nobody, remove: nobody, visitors: nobody }

export function usualPolicy(tbname: string): Policy | undefined {
  const described = placeOf(tbname)
  if (!described) return
  if (described.data.mainID === 'uid') return { ...CLOSED, read: owner, add: owner, edit: owner, remove: owner }
  const tbnames = decidingTables(tbname)
  return {
    ...CLOSED,
    read: either(position(tbnames, 'look'), ownRows(tbnames)),
    add: position(tbnames, 'add'),
    edit: position(tbnames, 'edit'),
    remove: position(tbnames, 'del'),
  }
}

/**
 * The rights matrix knows no lines: they go with the records whose lines they are. Where two tables share one for
 * their lines, it takes the right in both.
 */
function decidingTables(tbname: string): string[] {
  const named = placesOf(tbname).flatMap((place) => ownerOfLines(place)?.data.tbname.trim() || [])
  return named.length ? [...new Set(named)] : [tbname]
}

/** Whoever may not look at a table still sees what he entered himself. */
const ownRows =
  (tbnames: string[]): Rule =>
  async (me, ask) => {
    const blind = companiesWhere((one) => one.belongs && !tbnames.every((tbname) => rightsOf(one, tbname).look))
    const companies = await blind(me, ask)
    return typeof companies === 'object' && { ...companies, uid: me.uid }
  }
