/** Fields of a table that a caller doesn't see although he may look at its records, such as a colleague's pay. */
import { closedFields, describedFields, placeOf, places } from '#app/tables.ts'
import { decidersOf, positionOpens } from '#model/rights.ts'
import type { TableData } from '#model/table.ts'
import type { HiddenFields, View } from '#cloud/store/index.ts'
import type { Caller, Membership } from '#cloud/caller/caller.ts'
import { companiesWhere, either, nobody, filterOf, type Ask, type Policy } from './policy.ts'
import { decidingTables } from './usual.ts'

/**
 * Founders see all closed fields, and so do workers whose position names this table. Every worker sees them on records
 * about himself. Some fields are also open to positions that name another table: a worker who makes payments sees the
 * accounts of partners.
 */
export async function hiddenFieldsFor(
  tbname: string,
  { readsToo = nobody }: Policy,
  me: Caller,
  ask: Ask,
): Promise<Pick<View, 'hiddenFields'>> {
  const table = placeOf(tbname)?.data
  const hiddenFields: HiddenFields[] = []
  if (!table || decidersOf(table) !== 'position') return { hiddenFields }
  for (const { openedBy, ...hidden } of hiddenIn(table)) {
    const seesThem = (one: Membership) =>
      decidingTables(tbname).every((name) => positionOpens(one, name)) ||
      openedBy.some((name) => positionOpens(one, name))
    const areHiddenSomewhere = await companiesWhere((one) => !seesThem(one))(me, ask)
    if (!areHiddenSomewhere) continue
    hiddenFields.push({ ...hidden, shownOn: filterOf(await either(companiesWhere(seesThem), readsToo)(me, ask)) })
  }
  return { hiddenFields }
}

type Hidden = Omit<HiddenFields, 'shownOn'> & { openedBy: readonly string[] }

/** The closed fields of a table. If it describes people, fields that none of its pages shows count as closed. */
function hiddenIn({ tbname, describesPeople }: TableData): Hidden[] {
  const closed = closedFields(tbname)
  if (!describesPeople) return closed
  const openedByOthers = closed.filter(({ openedBy }) => openedBy.length)
  const openedByNone = closed.filter(({ openedBy }) => !openedBy.length).flatMap(({ fields }) => fields)
  const shown = [...describedFields(tbname)].filter((field) => !openedByNone.includes(field))
  return [...openedByOthers, { allExcept: shown, openedBy: [] }]
}

const openers = new Set(
  places.flatMap(({ data: { tbname } }) =>
    closedFields(tbname).flatMap(({ openedBy }) => [...decidingTables(tbname), ...openedBy]),
  ),
)

/** Whether a user whose position names this table sees fields that are closed to his colleagues. */
export const opensClosedFields = (tbname: string) => openers.has(tbname)
