/** Changes of somebody's friends and chats come one after the other, and all his devices hear of each. */
import { now } from '#model/clock.ts'
import { CHATS, GONE, writeNotice } from '#model/socket.ts'
import { sendNotices } from '#cloud/message/connections.ts'
import { sql, type Database } from '#cloud/store/index.ts'

/** Holds until the transaction ends. Resolves its time, which is later than that of every change before it. */
export async function takeTurn(tx: Database, uid: string): Promise<number> {
  const [{ at }] = await tx.query<{ at: number }>(sql`
    insert into chat_turns (uid, at) values (${uid}::text, ${now()}::numeric)
    on conflict (uid) do update set at = greatest(excluded.at, chat_turns.at + 1) returning at`)
  return at
}

/** Devices that know of this time already need not ask. */
export const tellDevices = (db: Database, uid: string, at: number) => sendNotices(db, newsFor(uid, at))

export const newsFor = (uid: string, at: number) => ({ to: { uid }, text: writeNotice(uid, CHATS, String(at)) })

/** Of more the devices learn when they load their friends anew. */
const FEW = 10

/** Messages or friends that were deleted, by their ids. */
export async function tellGone(db: Database, uid: string, ids: string[]) {
  if (ids.length)
    await sendNotices(db, ...ids.slice(0, FEW).map((id) => ({ to: { uid }, text: writeNotice(uid, GONE, id) })))
}
