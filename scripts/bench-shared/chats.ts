/** Fills the database with users who chat in pairs, and with their old messages. */
import { sql, type Database } from '#cloud/store/index.ts'

export const personOf = (n: number) => `person-${n}`
export const partnerOf = (n: number) => (n % 2 ? n + 1 : n - 1)

export async function fillPeople(db: Database, people: number) {
  await db.query(sql`
    insert into "uni-id-users" (doc)
    select jsonb_build_object('_id', 'person-' || n, 'uid', 'person-' || n, 'nickname', '第' || n || '人', 'images', '')
    from generate_series(1, ${people}::int) as n`)
  for (let n = 1; n <= people; n++) await fillFriends(db, personOf(n), partnerOf(n), partnerOf(n))
}

export const fillFriends = (db: Database, uid: string, from: number, to: number) =>
  db.query(sql`
    insert into "T_friend" (doc)
    select jsonb_build_object('_id', 'friend-' || ${uid}::text || n, 'uid', ${uid}::text, 'nickname', '第' || n || '人',
      'nickname_fid', 'person-' || n, 'tpye', '个人', 'state', '1', 'sex', '1', 'images', '', 'log', '[]'::jsonb,
      'infoCount', '', 'register_date', 1700000000000 + n, 'up_time', 1700000000000 + n)
    from generate_series(${from}::int, ${to}::int) as n`)

export const MESSAGE = '后天下午能出'

export const fillMessages = (db: Database, uid: string, perFriend: number) =>
  db.query(sql`
    insert into "T_friendLog" (doc)
    select jsonb_build_object('_id', _id || '-' || n, 'sid', _id, 'uid', uid, 'hasBeenSentId', _id || '-' || n,
      'content', repeat(${MESSAGE}::text, 1 + n % 5), 'images', '', 'nickname_fid', 'person', 'isItMe', n % 2 = 0,
      'createTime', 1700000000000 + n * 60000, 'contentType', 1, 'register_date', 1700000000000 + n * 60000)
    from "T_friend", generate_series(1, ${perFriend}::int) as n where uid = ${uid}::text`)
