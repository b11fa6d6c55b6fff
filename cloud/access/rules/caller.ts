/** Who asks: the user and what he is in which company, as far as rights depend on it. */
import type { Doc, Filter } from '#model/request.ts'
import { isId } from '#model/rights.ts'
import type { Member } from '#model/rights.ts'
import { find, type Database } from '#cloud/store/index.ts'

export interface Membership extends Member {
  /** Active staff or the creator; others only look around in the demo company. */
  belongs: boolean
}

export interface Caller {
  /** Empty for somebody who is not signed in. */
  uid: string
  isAdministrator: boolean
  companies: ReadonlyMap<string, Membership>
  /** The positions of the user's own staff records. */
  positions: Doc[]
  /** The share link by which he came; what it names he sees, whoever he is. */
  share?: string
}

export const VISITOR: Caller = { uid: '', isAdministrator: false, companies: new Map(), positions: [] }

export interface Special {
  administratorId: string
  demoGroupId: string
}

export async function loadCaller(
  db: Database,
  uid: string,
  { administratorId, demoGroupId }: Special,
): Promise<Caller> {
  const staff = await find(db, 'T_staff', { name_fid: uid })
  const active = staff.filter((one) => String(one.state) === '1' && isId(one.gid))
  const [companies, positions] = await Promise.all([
    find(db, 'T_group', { $or: [{ uid }, among([demoGroupId, ...active.map((one) => one.gid)])] }),
    staff.length ? find(db, 'T_position', among(staff.map((one) => one.position_fid))) : [],
  ])
  /** A position counts in its own company only: anybody can write one in a company of his own. */
  const positionOf = (one: Doc) => positions.find(({ _id, gid }) => _id === one.position_fid && gid === one.gid)
  const memberships = companies.map(({ _id, uid: creator }): [string, Membership] => {
    const own = active.find((one) => one.gid === _id)
    const isCreator = creator === uid
    return [_id, { isCreator, belongs: isCreator || !!own, matrix: own && positionOf(own)?.permission }]
  })
  return {
    uid,
    isAdministrator: uid === administratorId,
    companies: new Map(memberships),
    positions: staff.flatMap((one) => positionOf(one) ?? []),
  }
}

const among = (ids: unknown[]): Filter => ({ _id: { $in: [...new Set(ids.filter(isId))] } })
