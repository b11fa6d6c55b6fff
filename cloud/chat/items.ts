/** A chat log grows without end. So its messages have their own table, from which the phone loads old messages. */
import { placeOf } from '#app/tables.ts'
import type { Doc, ZsgcData } from '#model/request.ts'
import { docsOf } from '#cloud/store/bounds.ts'
import { insert, name, remove, sql, type Database } from '#cloud/store/index.ts'

/** A friend's record brings this many newest messages, or fewer if together they are longer than `LONGEST`. */
const NEWEST = 10
const LONGEST = 20_000

/** Returns the fields of a table that are endless lists, such as chat logs, each with the table that has its items. */
export const endlessFields = (tbname: string): [field: string, items: string][] =>
  Object.entries(placeOf(tbname)?.data.endless ?? {})

/**
 * Puts the newest items into each record, but only items of this user. The `_id` of a record proves nothing: by
 * `projectObj: { _id: '$remark' }` a user can put the id of another user's record there.
 */
export async function withNewestItems(db: Database, uid: string, tbname: string, answer: ZsgcData): Promise<ZsgcData> {
  for (const [field, items] of endlessFields(tbname)) {
    const records = (answer.data ?? []).filter((record) => record._id && field in record)
    const newest = records.length ? await newestOf(db, items, uid, records) : new Map()
    for (const record of records) record[field] = newest.get(record._id) ?? []
  }
  return answer
}

async function newestOf(db: Database, items: string, uid: string, records: Doc[]): Promise<Map<string, Doc[]>> {
  const found = await docsOf(
    db,
    sql`
    select jsonb_build_object('sid', sid, 'items', jsonb_agg(doc - 'sid' - 'uid' order by register_date, _id)) as doc
    from unnest(${records.map(({ _id }) => _id)}::text[]) as record(id), lateral (
      select *, row_number() over newest as place, sum(length(doc::text)) over newest as length
      from (
        select * from ${name(items)} where sid = record.id
        order by register_date desc nulls last, _id desc limit ${NEWEST}::int) as last
      window newest as (order by register_date desc, _id desc)) as item
    where uid = ${uid}::text and (place = 1 or length <= ${LONGEST}::int) group by sid`,
  )
  return new Map(found.map((row) => [row.sid, row.items]))
}

export const appendItems = (
  tx: Database,
  items: string,
  owner: { uid: string; sid: string },
  at: number,
  added: Doc[],
) =>
  insert(
    tx,
    items,
    added.map(({ _id: _, ...item }, place) => ({ ...item, ...owner, register_date: at + place / 1000 })),
  )

export const deleteItems = (tx: Database, items: string, records: Doc[]) =>
  remove(tx, items, { sid: { $in: records.map(({ _id }) => _id) } })
