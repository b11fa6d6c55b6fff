/** Limits the files of each account: on a full disk the embedded database could store no records. */
import { Refusal, sql, type Database } from '#cloud/store/index.ts'

/** Called before a file comes: uploads at the same time must stay within the limit together. */
export async function takeSpace(db: Database, uid: string, bytes: number, limit: number) {
  const taken = await db.query(sql`
    insert into file_space as known (uid, bytes)
    select ${uid}::text, ${bytes}::numeric where ${bytes}::numeric <= ${limit}::numeric
    on conflict (uid) do update set bytes = known.bytes + excluded.bytes
    where known.bytes + excluded.bytes <= ${limit}::numeric
    returning uid`)
  if (!taken.length) throw new Refusal('文件空间已满，不能再上传！', 413)
}

/** Called after an upload that has failed, or was smaller than announced. */
export async function giveSpaceBack(db: Database, uid: string, bytes: number) {
  await db.query(sql`update file_space set bytes = bytes - ${bytes}::numeric where uid = ${uid}::text`)
}
