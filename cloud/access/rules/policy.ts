/** The words in which rights are written down. */
import { placeOf } from '#app/tables.ts'
import type { Doc, Filter } from '#model/request.ts'
import { isId, rightsOf } from '#model/rights.ts'
import type { Rights } from '#model/table.ts'
import type { Database, View } from '#cloud/store/index.ts'
import type { Caller, Membership } from '#cloud/caller/caller.ts'

/** What a rule may look at beside the caller. */
export interface Ask {
  db: Database
  /** What the caller's filter says: a wish, which can only narrow what he gets. */
  match: Filter
  /** The company that the caller means, when he names one; for a new record always a text. */
  gid?: string
  /** A new record, or the fields that a change brings. */
  record?: Doc
  /** The table is joined to another, whose records name what is wanted of it. */
  isJoined?: boolean
  /** From where he reads. */
  network?: string
}

/** A company is meant only when the filter names exactly one. */
export const companyOf = (match: Filter = {}) =>
  typeof match.gid === 'string' && match.gid !== '' ? { gid: match.gid } : {}

/** The records on which the caller may act: some, all or none. What they have in common a new record gets. */
export type Answer = Filter | boolean
export const rowsOf = (answer: Answer): Filter | false => (answer === true ? {} : answer)

export type Rule = (me: Caller, ask: Ask) => Answer | Promise<Answer>

export interface Policy {
  read: Rule
  add: Rule
  edit: Rule
  remove: Rule
  /** What somebody who is not signed in may read. */
  visitors: Rule
  /** What may be read beside that. */
  readsToo?: Rule
  /** In place of `read`, where the fields that are shown depend on whose the records are. */
  view?: (me: Caller, ask: Ask) => View | Promise<View>
  /** The only fields that a change may touch. */
  editable?: string[]
  /** The bytes that a record may grow to, where that is less than usual. */
  longest?: number
  /** Refuses a new record, or a change, by what it says. */
  check?: (me: Caller, ask: Ask & { record: Doc }) => void | Promise<void>
}

/** How a table's rights differ from what its description gives. */
export const policy = (differences: Partial<Policy>) => differences

export const nobody: Rule = () => false
export const everybody: Rule = () => true
export const owner: Rule = (me) => ({ uid: me.uid })
export const administrator: Rule = (me) => me.isAdministrator

/** The records of companies in which the caller is what `fits` says; the named company alone, when he names one. */
export const companiesWhere =
  (fits: (member: Membership) => boolean): Rule =>
  (me, { gid }) => {
    const asked = gid === undefined ? [...me.companies.keys()] : [gid]
    const allowed = asked.filter((one) => me.companies.has(one) && fits(me.companies.get(one)!))
    if (!allowed.length) return false
    return { gid: allowed.length === 1 ? allowed[0] : { $in: allowed } }
  }

export const member = companiesWhere(({ belongs }) => belongs)
export const creator = companiesWhere(({ isCreator }) => isCreator)

/** What the position's matrix says. Guests of the demo company look, whatever else. */
export const hasRight = (one: Membership, tbname: string, right: keyof Rights) =>
  (one.belongs || right === 'look') && rightsOf(one, tbname, placeOf(tbname)?.data)[right]

/** The right in all of these tables. */
export const position = (tbnames: string[], right: keyof Rights): Rule =>
  companiesWhere((one) => tbnames.every((tbname) => hasRight(one, tbname, right)))

/** The records with these ids, or those that refer to them in another field. */
export const among = (ids: unknown[], field = '_id'): Answer => {
  const known = [...new Set(ids.filter(isId))]
  return known.length > 0 && { [field]: { $in: known } }
}

/**
 * What the caller's positions name, or what refers to it in another field, each in its own company: anybody can write
 * any id into a position in a company of his own.
 */
export const namedByPosition =
  (idsOf: (position: Doc, db: Database) => unknown[] | Promise<unknown[]>, field = '_id'): Rule =>
  async ({ positions }, { db }) => {
    const open: Filter[] = []
    for (const one of positions) {
      const named = among(await idsOf(one, db), field)
      if (typeof named === 'object') open.push({ gid: one.gid, ...named })
    }
    return open.length > 0 && { $or: open }
  }

/** Records that belong to no company, but to the caller. */
export const ownWithoutCompany: Rule = (me, { gid }) => (gid ? false : { uid: me.uid, gid: '' })

export const either =
  (...rules: Rule[]): Rule =>
  async (me, ask) => {
    const answers: Answer[] = []
    for (const rule of rules) answers.push(await rule(me, ask))
    if (answers.includes(true)) return true
    const filters = answers.filter((answer) => typeof answer === 'object')
    return filters.length > 1 ? { $or: filters } : (filters[0] ?? false)
  }
