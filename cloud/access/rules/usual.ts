/** The rights that follow from how a table is described. */
import { ownerOfLines, placeOf, placesOf } from '#app/tables.ts'
import { decidersOf, rightsOf } from '#model/rights.ts'
import type { Deciders } from '#model/table.ts'
import { administrator, companiesWhere, either, everybody, member, nobody, owner, position } from './policy.ts'
import type { Policy, Rule } from './policy.ts'

export const CLOSED: Policy = { read: nobody, add: nobody, edit: nobody, remove: nobody, visitors: nobody }

export function usualPolicy(tbname: string): Policy | undefined {
  const described = placeOf(tbname)
  return described && { ...CLOSED, ...usual[decidersOf(described.data)](tbname) }
}

const allOf = (rule: Rule) => ({ read: rule, add: rule, edit: rule, remove: rule })

/** By whose word counts in the table. */
const usual: Record<Deciders, (tbname: string) => Partial<Policy>> = {
  position: byPosition,
  members: () => ({ ...allOf(member), read: companiesWhere(() => true) }),
  owner: () => allOf(owner),
  administrator: () => ({ ...allOf(administrator), read: everybody }),
  // companies differ in more than this
  founder: () => allOf(owner),
}

function byPosition(tbname: string): Partial<Policy> {
  const tbnames = decidingTables(tbname)
  return {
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
