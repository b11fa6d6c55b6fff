/** Who asks: the user and what he is in which company, as far as rights depend on it. */
import type { Doc, Filter } from '#model/request.ts'
import { isId } from '#model/rights.ts'
import type { Member } from '#model/rights.ts'
import { find, sql, type Database } from '#cloud/store/index.ts'

export interface Membership extends Member {
  /** Active staff or the creator; others only look around in the demo company. */
  belongs: boolean
}

export interface Caller {
  /** Empty for somebody who is not signed in. */
  uid: string
  isAdministrator: boolean
  /** The account for trying the app, behind which anybody may be. */
  isTrial: boolean
  companies: ReadonlyMap<string, Membership>
  /** The positions that the user holds: those of whom has left are not his any more. */
  positions: Doc[]
  /** The staff records by which he works somewhere now. */
  staff: string[]
  /** The share link by which he came; what it names he sees, whoever he is. */
  share?: string
}

export const VISITOR: Caller = {
  uid: '',
  isAdministrator: false,
  isTrial: false,
  companies: new Map(),
  positions: [],
  staff: [],
}

export interface Special {
  administratorId: string
  trialId: string
  demoGroupId: string
}

export async function loadCaller(
  db: Database,
  uid: string,
  { administratorId, trialId, demoGroupId }: Special,
): Promise<Caller> {
  const staff = await placesOf(db, uid)
  const active = staff.filter((one) => one.active)
  const own = { $or: [{ uid }, among([demoGroupId, ...active.map((one) => one.gid)])] }
  const [companies, positions] = await Promise.all([
    find(db, 'T_group', own, { fields: ['_id', 'uid'] }),
    staff.length ? find(db, 'T_position', among(staff.map((one) => one.position)), { fields: POSITION }) : [],
  ])
  /** A position counts in its own company only: anybody can write one in a company of his own. */
  const positionOf = (one: Place) => positions.find(({ _id, gid }) => _id === one.position && gid === one.gid)
  const memberships = companies.map(({ _id, uid: creator }): [string, Membership] => {
    const own = active.find((one) => one.gid === _id)
    const isCreator = creator === uid
    return [_id, { isCreator, belongs: isCreator || !!own, matrix: own && positionOf(own)?.permission }]
  })
  return {
    uid,
    isAdministrator: uid === administratorId,
    isTrial: uid === trialId,
    companies: new Map(memberships),
    positions: staff.filter((one) => one.stays).flatMap((one) => positionOf(one) ?? []),
    staff: active.map(({ _id }) => _id),
  }
}

/** What rights depend on, and who is asked for approval. */
const POSITION = ['_id', 'gid', 'permission', 'wage_fid', 'attendance_fids', 'supervisorName']
/** Nobody works for more companies: of those that claim him the first count, and all of them stay a short answer. */
const MOST = 200

interface Place {
  _id: string
  gid: string
  position: string | null
  active: boolean
  /** At work or on leave. */
  stays: boolean
}

/**
 * Where somebody is on the staff: one record a company, the newest by which he works there now. Anybody can put him on
 * the staff of a company of his own, as often as he likes.
 */
async function placesOf(db: Database, uid: string): Promise<Place[]> {
  const places = await db.query<Place>(sql`
    select * from (
      select distinct on (gid) gid, _id, ref(doc -> 'position_fid') as position,
        coalesce(doc ->> 'state' = '1', false) as active, coalesce(doc ->> 'state' in ('1', '2'), false) as stays
      from "T_staff" where name_fid = ${uid}::text order by gid, ${counts}) as place
    order by _id limit ${MOST}::int`)
  return places.filter(({ gid }) => isId(gid))
}

/** Of those who name somebody in one company the first counts. */
export const counts = sql`
  coalesce(doc ->> 'state' = '1', false) desc, register_date desc nulls last, _id desc`

const among = (ids: unknown[]): Filter => ({ _id: { $in: [...new Set(ids.filter(isId))] } })
