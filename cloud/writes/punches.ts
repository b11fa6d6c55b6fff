/** A machine that records punches knows people only by their staff numbers. */
import { toNumber } from '#model/amount.ts'
import { jobNumberOf } from '#model/numbers.ts'
import type { Doc } from '#model/request.ts'
import { policyOf } from '#cloud/access/index.ts'
import { companyOf } from '#cloud/access/rules/policy.ts'
import type { Writer } from '#cloud/caller/writer.ts'
import { lockRows, Refusal, sql, timeIn, type Database, type Sql } from '#cloud/store/index.ts'

/** Machines may write zeros in front of a number. */
function isOfNumber(number: string): Sql {
  const written = sql`btrim(doc ->> 'jobNum')`
  if (!/^\d+$/.test(number)) return sql`${written} = ${number}::text`
  return sql`${written} = lpad(${number}::text, greatest(length(${written}), ${number.length}::int), '0')`
}

export async function hasPunches(db: Database, staff: Doc): Promise<boolean> {
  const [punch] = await db.query(sql`
    select from "T_attData" where gid = ${staff.gid}::text and (
      doc ->> 'jobNum_fid' = ${staff._id}::text or ${isOfNumber(jobNumberOf(staff))} and doc ->> 'jobNum' <> ''
    ) limit 1`)
  return Boolean(punch)
}

export async function renumber(tx: Database, staff: Doc, jobNum: unknown): Promise<void> {
  await tx.query(sql`
    update "T_attData" set doc = doc || jsonb_build_object('jobNum', ${String(jobNum)}::text)
    where gid = ${staff.gid}::text and ${isOfNumber(jobNumberOf(staff))}
      and coalesce(doc ->> 'jobNum_fid', '') in ('', ${staff._id}::text)`)
}

/** A user may import the same file of a machine twice: punches that are stored already are left out. */
export const withoutStoredPunches: Writer = async (write, writeAsUsual) => {
  const { db, me, datar } = write
  if (!Array.isArray(datar.contentObj)) return writeAsUsual(write)
  const punches: Doc[] = datar.contentObj
  const keyOf = (gid: unknown, punch: Doc) => `${gid} ${jobNumberOf(punch)} ${toNumber(punch.attTime)}`
  const storedPunches = new Set<string>()
  for (const gid of new Set(punches.map((punch) => punch?.gid)))
    // a user who may not add punches must not learn which are stored
    if (typeof gid === 'string' && (await policyOf(datar.tbname).add(me, { db, match: {}, gid, record: {} })))
      for (const punch of await storedAt(db, gid, punches)) storedPunches.add(keyOf(gid, punch))
  const isNew = (punch: Doc) => !punch || !storedPunches.has(keyOf(punch.gid, punch))
  return writeAsUsual({ ...write, datar: { ...datar, contentObj: punches.filter(isNew) } })
}

function storedAt(db: Database, gid: string, punches: Doc[]) {
  const times = punches.map((punch) => String(toNumber(punch?.attTime)))
  return db.query<Doc>(sql`
    select doc ->> 'jobNum' as "jobNum", doc -> 'attTime' as "attTime" from "T_attData"
    where gid = ${gid}::text and ${timeIn('attTime')} = any(${times}::text[]::numeric[])`)
}

/** A punch gets the staff number that the person has now: the form may still hold an older one. */
export const withPresentNumbers: Writer = async (write, writeAsUsual) => {
  const { db, me, datar } = write
  const { contentObj, matchObj } = datar
  const punches: Doc[] = [contentObj ?? []].flat()
  const ids = punches.flatMap(({ jobNum_fid: _id }) => (typeof _id === 'string' && _id) || [])
  if (!ids.length) return writeAsUsual(write)
  const staff = await lockRows(db, 'T_staff', {
    _id: { $in: [...new Set(ids)] },
    gid: { $in: [...me.companies.keys()] },
  })
  const people = new Map(staff.map((one) => [`${one.gid} ${one._id}`, one]))
  const personOf = (punch: Doc) => {
    const { gid } = { ...punch, ...companyOf(matchObj) }
    return people.get(`${gid} ${punch.jobNum_fid}`)
  }
  const renumbered = punches.map((punch) => {
    const person = personOf(punch)
    return person && jobNumberOf(person) ? { ...punch, jobNum: person.jobNum } : punch
  })
  const sent = Array.isArray(contentObj) ? renumbered : renumbered[0]
  const reply = await writeAsUsual({ ...write, datar: { ...datar, contentObj: sent } })
  // If a punch names a deleted person, this refusal undoes the write. Otherwise the punch would count for the next
  // person who gets his number.
  if (datar.M_action === 'TianJia' && punches.some((punch) => punch.jobNum_fid && !personOf(punch)))
    throw new Refusal('员工已被删除，请重新选择', 409)
  return reply
}
