/** Changes of a user's friends and chats come one after the other, and all his devices hear of each. */
import { now } from '#model/clock.ts'
import { CHATS, GONE, writeNotice } from '#model/socket.ts'
import { sendNotices } from '#cloud/message/connections.ts'
import { sql, type Database } from '#cloud/store/index.ts'

/** Other changes of the user's chats wait until this one is stored. Each has a later time than the one before. */
export async function lockChats(tx: Database, uid: string): Promise<number> {
  const [{ at }] = await tx.query<{ at: number }>(sql`
    insert into chat_turns (uid, at) values (${uid}::text, ${now()}::numeric)
    on conflict (uid) do update set at = greatest(excluded.at, chat_turns.at + 1) returning at`)
  return at
}

/** Tells a user's devices when his chats have changed. A device that has loaded them since then does nothing. */
export const notifyDevices = (db: Database, uid: string, at: number) => sendNotices(db, noticeOfChange(uid, at))

export const noticeOfChange = (uid: string, at: number) => ({ to: { uid }, text: writeNotice(uid, CHATS, String(at)) })

/**
 * When a user deletes friends or messages, his devices get a notice of each, but no more than this many. They learn of
 * the other deletions when they next load his chats.
 */
const MOST_NOTICES = 10

export async function notifyOfDeletion(db: Database, uid: string, ids: string[]) {
  if (ids.length)
    await sendNotices(
      db,
      ...ids.slice(0, MOST_NOTICES).map((id) => ({ to: { uid }, text: writeNotice(uid, GONE, id) })),
    )
}
