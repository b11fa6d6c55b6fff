import { ownerOfLines, placeOf, placesOf, titleOf } from '#app/tables.ts'
import { decidersOf, isId, trialRefusal } from '#model/rights.ts'
import type { Deciders, Rights } from '#model/table.ts'
import { findOne, Refusal } from '#cloud/store/index.ts'
import {
  administrator,
  companiesWhere,
  either,
  everybody,
  hasRight,
  member,
  nobody,
  owner,
  position,
} from './policy.ts'
import type { Policy, Rule } from './policy.ts'

export const CLOSED: Policy = { read: nobody, add: nobody, edit: nobody, remove: nobody, visitors: nobody }

/** The rights that follow from a table's description. Returns undefined for a table without a description. */
export function usualPolicy(tbname: string): Policy | undefined {
  const described = placeOf(tbname)
  if (!described) return undefined
  const policy = { ...CLOSED, ...usual[decidersOf(described.data)](tbname) }
  return described.data.closedToTrial ? { ...policy, ...notForTrial(tbname, policy) } : policy
}

const notForTrial = (tbname: string, { read }: Policy): Partial<Policy> => ({
  read: (me, ask) => !me.isTrial && read(me, ask),
  check(me) {
    if (me.isTrial) throw new Refusal(trialRefusal(titleOf(tbname)), 409)
  },
})

const allOf = (rule: Rule) => ({ read: rule, add: rule, edit: rule, remove: rule })

/** Feedback and complaints may contain phone numbers: the trial account finds such a record only by its id. */
const writer: Rule = (me, ask) => {
  const { _id } = ask.match
  return me.isTrial ? isId(_id) && { uid: me.uid, _id } : owner(me, ask)
}

const usual: Record<Deciders, (tbname: string) => Partial<Policy>> = {
  position: byPosition,
  members: () => ({ ...allOf(member), read: companiesWhere(() => true) }),
  owner: () => allOf(owner),
  writerAndAdministrator: () => ({
    read: either(administrator, writer),
    add: owner,
    edit: writer,
    remove: either(administrator, writer),
  }),
  administrator: () => ({ ...allOf(administrator), read: everybody }),
  // T_group.ts adds the rights of other users on a company
  founder: () => allOf(owner),
}

function byPosition(tbname: string): Partial<Policy> {
  const tbnames = decidingTables(tbname)
  const may = (right: keyof Rights) => either(position(tbnames, right), ...sharedLines(tbnames, right))
  return {
    read: tbnames.some((one) => placeOf(one)?.data.closedWithoutRight)
      ? may('look')
      : either(may('look'), ownRows(tbnames)),
    add: addTo(tbnames),
    edit: may('edit'),
    remove: may('del'),
  }
}

/** The tables whose rights apply to `tbname`. The rights on deliveries, for example, also apply to their lines. */
export function decidingTables(tbname: string): string[] {
  const named = placesOf(tbname).flatMap((place) => ownerOfLines(place)?.data.tbname.trim() || [])
  return named.length ? [...new Set(named)] : [tbname]
}

/**
 * Receipts and payments store their lines in the same table. A user who may look at receipts, but not at payments, sees
 * the lines of receipts.
 */
const sharedLines = (tbnames: string[], right: keyof Rights): Rule[] =>
  tbnames.map((tbname) => async (me, ask) => {
    const companies = await companiesWhere(
      (one) => hasRight(one, tbname, right) && !tbnames.every((other) => hasRight(one, other, right)),
    )(me, ask)
    return typeof companies === 'object' && { ...companies, sid: { $refersTo: { tbname, matchObj: companies } } }
  })

/** To add a line, a user needs the right to add the record that it belongs to. */
const addTo =
  (tbnames: string[]): Rule =>
  async (me, ask) => {
    const _id = ask.record?.sid
    for (const tbname of tbnames.length > 1 && isId(_id) ? tbnames : [])
      if (await findOne(ask.db, tbname, { _id, gid: ask.gid ?? '' })) return position([tbname], 'add')(me, ask)
    return position(tbnames, 'add')(me, ask)
  }

/** A worker who may not look at customers, for example, still sees those that he has entered. */
const ownRows =
  (tbnames: string[]): Rule =>
  async (me, ask) => {
    const companies = await companiesWhere(
      (one) => one.worksThere && !tbnames.every((tbname) => hasRight(one, tbname, 'look')),
    )(me, ask)
    return typeof companies === 'object' && { ...companies, uid: me.uid }
  }
