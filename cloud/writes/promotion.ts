/** A user who may edit staff records or positions decides on the rights of others, but can't extend his own. */
import { places } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import { positionOpens, RIGHTS, rightsOf } from '#model/rights.ts'
import { opensClosedFields } from '#cloud/access/rules/closed.ts'
import { hasRight } from '#cloud/access/rules/policy.ts'
import { decidingFirst, type Caller } from '#cloud/caller/caller.ts'
import { referredIds, referencesIn } from '#cloud/references.ts'
import { find, lockRows, Refusal, sql } from '#cloud/store/index.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'

/** Compares the user's staff records before and after the write: there are many ways to give himself a position. */
export const refuseOwnPromotion: Writer = async (write, writeAsUsual) => {
  const oldEntries = await entriesOf(write)
  const reply = await writeAsUsual(write)
  const newEntries = await entriesOf(write)
  const [decidingBefore, decidingNow] = [firstByCompany(oldEntries), firstByCompany(newEntries)]
  const earlier = new Map(oldEntries.map((one) => [one._id, one]))
  const hasPromotedHimself = (one: Entry) => {
    const oldEntry = earlier.get(one._id)
    // This staff record was not the user's before. If it was a colleague's, the user could now read that
    // colleague's pay.
    if (!oldEntry) return true
    if (one.position === decidingBefore.get(one.gid)!.position) return false
    // this record names another position now, or has become the one that gives the user his rights
    return one.position !== oldEntry.position || (one === decidingNow.get(one.gid) && one.isEmployed)
  }
  if (newEntries.some(hasPromotedHimself)) throw new Refusal('不能给自己安排职位，请联系组织创建者', 409)
  return reply
}

const firstByCompany = (entries: Entry[]) => new Map(entries.toReversed().map((one) => [one.gid, one]))

interface Entry {
  _id: string
  gid: string
  position: string | null
  isEmployed: boolean
}

/** The user's staff records in companies that others founded. The first record in a company decides on his rights. */
function entriesOf({ db, me }: Write): Promise<Entry[]> {
  const employers = [...me.companies].flatMap(([gid, { isCreator }]) => (isCreator ? [] : gid))
  // locks the records, since the founder may be promoting the user at the same moment
  return db.query<Entry>(sql`
    select _id, gid, ref(doc -> 'position_fid') as position, coalesce(doc ->> 'state' in ('1', '2'), false) as "isEmployed"
    from "T_staff" where name_fid = ${me.uid}::text and gid = any(${employers}::text[]) order by ${decidingFirst} for update`)
}

export const refuseOwnRights: Writer = async (write, writeAsUsual) => {
  const { db, me } = write
  const ownPositions = me.positions.flatMap(({ _id, gid }) => (me.companies.get(gid)?.isCreator ? [] : _id))
  const earlierPositions = await lockRows(db, 'T_position', ownPositions)
  const reply = await writeAsUsual(write)
  for (const one of await find(db, 'T_position', { _id: { $in: ownPositions } })) {
    const earlierPosition = earlierPositions.find(({ _id }) => _id === one._id)!
    if (givesMore(one, earlierPosition)) throw new Refusal('不能给自己增加权限，请联系组织创建者', 409)
    const closed = addedClosedReference(me, one, earlierPosition)
    if (closed) throw new Refusal(`不能给自己安排${closed.column.title}，请联系组织创建者`, 409)
  }
  return reply
}

const givesMore = (after: Doc, before: Doc) =>
  places.some(({ data }) => {
    const [newRights, oldRights] = [after, before].map(({ permission }) => {
      const holder = { isCreator: false, matrix: permission }
      // without a right on `T_staff` a worker can still read staff records, but not a colleague's address or files
      const seesAll = opensClosedFields(data.tbname) && positionOpens(holder, data.tbname)
      return { ...rightsOf(holder, data.tbname, data), seesAll }
    })
    return ([...RIGHTS, 'seesAll'] as const).some((right) => newRights![right] && !oldRights![right])
  })

/**
 * A user can read each record that his position names, such as a wage scheme. So he must not add a wage scheme to his
 * position if he has no right to see wage schemes.
 */
const addedClosedReference = (me: Caller, after: Doc, before: Doc) =>
  referencesIn('T_position').find((reference) => {
    const known = referredIds(before, reference)
    const isNew = referredIds(after, reference).some((id) => !known.includes(id))
    return isNew && !hasRight(me.companies.get(after.gid)!, reference.target, 'look')
  })
