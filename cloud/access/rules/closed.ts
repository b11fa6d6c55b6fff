/** What of a table not all may see who may look at it. */
import { closedFields, describedFields, placeOf } from '#app/tables.ts'
import { decidersOf, isNamed } from '#model/rights.ts'
import type { TableData } from '#model/table.ts'
import type { View } from '#cloud/store/index.ts'
import type { Caller, Membership } from '#cloud/caller/caller.ts'
import { companiesWhere, either, nobody, type Ask, type Policy } from './policy.ts'
import { decidingTables } from './usual.ts'

/** Who may read something for another reason than his position reads all of it: it is his own. */
export async function veilsOf(
  tbname: string,
  { readsToo = nobody }: Policy,
  me: Caller,
  ask: Ask,
): Promise<Pick<View, 'veils'>> {
  const fields = closedFields(tbname)
  const place = placeOf(tbname)
  if (!fields.length || !place || decidersOf(place.data) !== 'position') return {}
  const knowsAll = (one: Membership) => decidingTables(tbname).every((other) => isNamed(one, other))
  if (!(await companiesWhere((one) => !knowsAll(one))(me, ask))) return {}
  const clear = await either(companiesWhere(knowsAll), readsToo)(me, ask)
  return { veils: [{ ...hiddenIn(place.data, fields), clear: clear === true ? {} : clear }] }
}

/** Of people, whatever else is kept: a worker who was a friend first brings what was noted about him. */
function hiddenIn({ tbname, sharedAsCards }: TableData, closed: string[]) {
  if (!sharedAsCards) return { fields: closed }
  return { fields: [...describedFields(tbname)].filter((field) => !closed.includes(field)), isRest: true }
}
