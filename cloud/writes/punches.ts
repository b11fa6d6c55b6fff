/** Whose punches are whose: those of a machine have nothing but the staff number. */
import { jobNumberOf } from '#model/numbers.ts'
import type { Doc } from '#model/request.ts'
import { sql, type Database, type Sql } from '#cloud/store/index.ts'

const numbered = (number: string): Sql => sql`
  regexp_replace(btrim(doc ->> 'jobNum'), '^0+(?=[0-9]+$)', '') = ${number}::text`

export async function hasPunches(db: Database, staff: Doc): Promise<boolean> {
  const [punch] = await db.query(sql`
    select from "T_attData" where gid = ${staff.gid}::text and (
      doc ->> 'jobNum_fid' = ${staff._id}::text or ${numbered(jobNumberOf(staff))} and doc ->> 'jobNum' <> ''
    ) limit 1`)
  return Boolean(punch)
}

/** Gives somebody's punches his new number. */
export async function renumber(tx: Database, staff: Doc, jobNum: unknown): Promise<void> {
  await tx.query(sql`
    update "T_attData" set doc = doc || jsonb_build_object('jobNum', ${String(jobNum)}::text)
    where gid = ${staff.gid}::text and ${numbered(jobNumberOf(staff))}
      and coalesce(doc ->> 'jobNum_fid', '') in ('', ${staff._id}::text)`)
}
