/** The user who sends a request, with everything on which his rights depend. */
import type { Doc, Filter } from '#model/request.ts'
import { isId } from '#model/rights.ts'
import type { Member } from '#model/rights.ts'
import { find, sql, type Database } from '#cloud/store/index.ts'

export interface Membership extends Member {
  /** The user founded the company or works there now; other users only look around in the demo company. */
  worksThere: boolean
}

export interface Caller {
  /** Empty for a visitor who is not signed in. */
  uid: string
  isAdministrator: boolean
  isTrial: boolean
  companies: ReadonlyMap<string, Membership>
  /** His positions in companies that he has not left. */
  positions: Doc[]
  /** The ids of his staff records in companies where he works now. */
  staff: string[]
  /** The share link by which he came: it lets him see the records that it names. */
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

interface SpecialIds {
  administratorId: string
  trialId: string
  demoGroupId: string
}

export async function loadCaller(
  db: Database,
  uid: string,
  { administratorId, trialId, demoGroupId }: SpecialIds,
): Promise<Caller> {
  const jobs = await jobsOf(db, uid)
  const presentJobs = jobs.filter((one) => one.worksNow)
  const ownOrDemo = { $or: [{ uid }, among([demoGroupId, ...presentJobs.map((one) => one.gid)])] }
  const [companies, positions] = await Promise.all([
    find(db, 'T_group', ownOrDemo, { fields: ['_id', 'uid'] }),
    jobs.length ? find(db, 'T_position', among(jobs.map((one) => one.position)), { fields: POSITION }) : [],
  ])
  // a position counts only in its company: otherwise a user could make one in his own company for use in another
  const positionOf = (one: Job) => positions.find(({ _id, gid }) => _id === one.position && gid === one.gid)
  const memberships = companies.map(({ _id, uid: creator }): [string, Membership] => {
    const job = presentJobs.find((one) => one.gid === _id)
    const isCreator = creator === uid
    return [_id, { isCreator, worksThere: isCreator || !!job, matrix: job && positionOf(job)?.permission }]
  })
  return {
    uid,
    isAdministrator: uid === administratorId,
    isTrial: uid === trialId,
    companies: new Map(memberships),
    positions: jobs.filter((one) => one.isEmployed).flatMap((one) => positionOf(one) ?? []),
    staff: presentJobs.map(({ _id }) => _id),
  }
}

/** The fields of a position that say what its holder may do and see, and who approves his requests. */
const POSITION = ['_id', 'gid', 'permission', 'wage_fid', 'attendance_fids', 'supervisorName']
/** Only a user's oldest jobs count: strangers could add him to the staff of thousands of companies. */
const MOST_COMPANIES = 200

interface Job {
  _id: string
  gid: string
  position: string | null
  worksNow: boolean
  /** The user works there, or is on long leave. */
  isEmployed: boolean
}

async function jobsOf(db: Database, uid: string): Promise<Job[]> {
  const jobs = await db.query<Job>(sql`
    select * from (
      select distinct on (gid) gid, _id, ref(doc -> 'position_fid') as position,
        coalesce(doc ->> 'state' = '1', false) as "worksNow", coalesce(doc ->> 'state' in ('1', '2'), false) as "isEmployed"
      from "T_staff" where name_fid = ${uid}::text order by gid, ${decidingFirst}) as job
    order by _id limit ${MOST_COMPANIES}::int`)
  return jobs.filter(({ gid }) => isId(gid))
}

/** Sorts a user's jobs in one company: present ones first, then the newest. The first one decides on his rights. */
export const decidingFirst = sql`
  coalesce(doc ->> 'state' = '1', false) desc, register_date desc nulls last, _id desc`

const among = (ids: unknown[]): Filter => ({ _id: { $in: [...new Set(ids.filter(isId))] } })
