/** Fields of a table that a caller doesn't see although he may look at its records, such as a colleague's pay. */
import { closedFields, describedFields, placeOf, places } from '#app/tables.ts'
import { decidersOf, positionOpens } from '#model/rights.ts'
import type { TableData } from '#model/table.ts'
import type { HiddenFields, View } from '#cloud/store/index.ts'
import type { Caller, Membership } from '#cloud/caller/caller.ts'
import { companiesWhere, either, nobody, filterOf, type Ask, type Policy } from './policy.ts'
import { decidingTables } from './usual.ts'

/** Closed fields are hidden, except where the caller's position names the table, and in records about himself. */
export async function hiddenFieldsFor(
  tbname: string,
  { readsToo = nobody }: Policy,
  me: Caller,
  ask: Ask,
): Promise<Pick<View, 'hiddenFields'>> {
  const place = placeOf(tbname)
  const hiddenFields: HiddenFields[] = []
  for (const { others, ...hidden } of place && decidersOf(place.data) === 'position' ? hiddenIn(place.data) : []) {
    const knows = (one: Membership) =>
      decidingTables(tbname).every((table) => positionOpens(one, table)) ||
      others.some((table) => positionOpens(one, table))
    if (!(await companiesWhere((one) => !knows(one))(me, ask))) continue
    hiddenFields.push({ ...hidden, shownOn: filterOf(await either(companiesWhere(knows), readsToo)(me, ask)) })
  }
  return { hiddenFields }
}

/** Users whose position names one of the tables in `others` see the fields, too. */
type Hidden = Omit<HiddenFields, 'shownOn'> & { others: readonly string[] }

/** Records of people may have fields that no page of the table shows: they are closed to colleagues, too. */
function hiddenIn({ tbname, describesPeople }: TableData): Hidden[] {
  const closed = closedFields(tbname)
  if (!describesPeople) return closed
  const forOthers = closed.filter(({ others }) => others.length)
  const hidden = closed.filter((one) => !forOthers.includes(one)).flatMap(({ fields }) => fields)
  const shown = [...describedFields(tbname)].filter((field) => !hidden.includes(field))
  return [...forOthers, { fields: shown, hidesOthers: true, others: [] }]
}

const openers = new Set(
  places.flatMap(({ data: { tbname } }) =>
    closedFields(tbname).flatMap(({ others }) => [...decidingTables(tbname), ...others]),
  ),
)

/** Whether a position that names this table shows its holder fields that are closed to colleagues. */
export const opensClosedFields = (tbname: string) => openers.has(tbname)
