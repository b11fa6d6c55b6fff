/** The rules that make up the rights on a table: which records may a caller read, add, change or delete? */
import { placeOf } from '#app/tables.ts'
import type { Doc, Filter } from '#model/request.ts'
import { isId, rightsOf } from '#model/rights.ts'
import type { Rights } from '#model/table.ts'
import type { Database, View } from '#cloud/store/index.ts'
import type { Caller, Membership } from '#cloud/caller/caller.ts'

export interface Ask {
  db: Database
  /** The filter of the request. It can only narrow what the caller gets. */
  match: Filter
  /** The company that the request names. Empty for a new record of no company. */
  gid?: string
  /** A new record, or the fields that a change brings. */
  record?: Doc
  /** The request reads this table only to complete records of another one. */
  isJoined?: boolean
  network?: string
}

export const companyOf = (match: Filter = {}) =>
  typeof match.gid === 'string' && match.gid !== '' ? { gid: match.gid } : {}

/** The records on which the caller may act: all, none, or those that the filter finds. */
export type Answer = Filter | boolean
export const filterOf = (answer: Answer): Filter | false => (answer === true ? {} : answer)

export type Rule = (me: Caller, ask: Ask) => Answer | Promise<Answer>

export interface Policy {
  read: Rule
  add: Rule
  edit: Rule
  remove: Rule
  /** The records that visitors, who are not signed in, may read. */
  visitors: Rule
  /**
   * Adds records to those of `read`, mostly records about the caller. In these he also sees the fields that are hidden
   * from his colleagues.
   */
  readsToo?: Rule
  /** In place of `read`, where the caller sees more fields of some records than of others. */
  view?: (me: Caller, ask: Ask) => View | Promise<View>
  editable?: string[]
  /** The most bytes that a changed record may have, in place of the usual limit. */
  longest?: number
  /** Refuses a new record, or a change, whose content is not allowed. */
  check?: (me: Caller, ask: Ask & { record: Doc }) => void | Promise<void>
}

/** How a table's rights differ from what its description gives. */
export const policy = (differences: Partial<Policy>) => differences

export const nobody: Rule = () => false
export const everybody: Rule = () => true
export const owner: Rule = (me) => ({ uid: me.uid })
export const administrator: Rule = (me) => me.isAdministrator

/** The records of companies where `fits` accepts the caller. If the request names a company, only that one counts. */
export const companiesWhere =
  (fits: (member: Membership) => boolean): Rule =>
  (me, { gid }) => {
    const asked = gid === undefined ? [...me.companies.keys()] : [gid]
    const allowed = asked.filter((one) => me.companies.has(one) && fits(me.companies.get(one)!))
    if (!allowed.length) return false
    return { gid: allowed.length === 1 ? allowed[0] : { $in: allowed } }
  }

export const member = companiesWhere(({ worksThere }) => worksThere)

/** Users who do not work in the demo company may only look at it. */
export const hasRight = (one: Membership, tbname: string, right: keyof Rights) =>
  (one.worksThere || right === 'look') && rightsOf(one, tbname, placeOf(tbname)?.data)[right]

export const position = (tbnames: string[], right: keyof Rights): Rule =>
  companiesWhere((one) => tbnames.every((tbname) => hasRight(one, tbname, right)))

export const among = (ids: unknown[], field = '_id'): Answer => {
  const known = [...new Set(ids.filter(isId))]
  return known.length > 0 && { [field]: { $in: known } }
}

/**
 * The records whose ids stand in the caller's positions. A record must belong to the same company as the position.
 * Otherwise a founder could read another company's record by entering the record's id in a position.
 */
export const namedByPosition =
  (idsOf: (position: Doc, db: Database) => unknown[] | Promise<unknown[]>, field = '_id'): Rule =>
  async ({ positions }, { db }) => {
    const filters: Filter[] = []
    for (const one of positions) {
      const named = among(await idsOf(one, db), field)
      if (typeof named === 'object') filters.push({ gid: one.gid, ...named })
    }
    return filters.length > 0 && { $or: filters }
  }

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
