/** A form gives each save a key. After a lost answer the phone sends the save again, or asks about it, by this key. */
import { DAY, now } from '#model/clock.ts'
import { NOT_STORED } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import { sourceOf } from './collections.ts'
import { cleanText, sql } from './sql.ts'
import { Refusal, type Database } from './types.ts'

/** Puts the sender's id in front of his key. Colleagues can read the key in the stored record, but can't use it. */
export const saveKeyOf = ({ uid = '' }: Doc, key: string) => cleanText(`${uid} ${key.slice(0, 100)}`)

interface Claim {
  _id: string
  /** False if a record is stored with this key, or if `closeSave` has closed the key. */
  isNew: boolean
}

/** Stands in place of an id if a phone was told that its save is not stored: the save is refused from then on. */
const NOT_STORED_ID = ''

/** Finds the record that was stored with each key, or reserves an id. A second try waits here for the first one. */
export async function claimKeys(tx: Database, tbname: string, ids: Map<string, string>): Promise<Map<string, Claim>> {
  const idsByKey = [...ids].sort(([a], [b]) => (a < b ? -1 : 1))
  if (!idsByKey.length) return new Map()
  const newKeys = await tx.query<{ form_key: string }>(sql`
    insert into form_keys (tbname, form_key, _id, made)
    select ${tbname}::text, form_key, _id, ${now()}::numeric
    from unnest(${idsByKey.map(([key]) => key)}::text[], ${idsByKey.map(([, _id]) => _id)}::text[]) as claim(form_key, _id)
    on conflict do nothing returning form_key`)
  const claims = new Map(newKeys.map(({ form_key }) => [form_key, { _id: ids.get(form_key)!, isNew: true }]))
  const usedKeys = idsByKey.map(([key]) => key).filter((key) => !claims.has(key))
  if (!usedKeys.length) return claims
  const rows = await tx.query<{ form_key: string; _id: string }>(sql`
    select form_key, _id from form_keys where tbname = ${tbname}::text and form_key = any(${usedKeys}::text[])
    order by form_key for update`)
  const found = await tx.query<{ _id: string }>(sql`
    select _id from ${sourceOf(tx, tbname).table} where _id = any(${rows.map(({ _id }) => _id)}::text[])`)
  const storedIds = new Set(found.map(({ _id }) => _id))
  for (const { form_key, _id } of rows) {
    const reserved = ids.get(form_key)!
    if (_id === NOT_STORED_ID && reserved !== NOT_STORED_ID) throw new Refusal(NOT_STORED, 410)
    const isNew = _id !== NOT_STORED_ID && !storedIds.has(_id)
    if (isNew)
      await tx.query(sql`
        update form_keys set _id = ${reserved}::text, made = ${now()}::numeric
        where tbname = ${tbname}::text and form_key = ${form_key}::text`)
    claims.set(form_key, { _id: isNew ? reserved : _id, isNew })
  }
  return claims
}

export const releaseKey = (tx: Database, tbname: string, key: string) =>
  tx.query(sql`delete from form_keys where tbname = ${tbname}::text and form_key = ${key}::text`)

const BYTES_OF_A_KEY = 500

/** The id of the record that a save has stored, or ''. After a '' the server refuses the save if it still arrives. */
export async function closeSave(tx: Database, tbname: string, key: string): Promise<string> {
  const { _id, isNew } = (await claimKeys(tx, tbname, new Map([[key, NOT_STORED_ID]]))).get(key)!
  if (isNew) tx.countBytes?.(BYTES_OF_A_KEY)
  return _id
}

/**
 * Whether the record was last written by one of these saves, at most a day ago. A user who got no answer to his save
 * can then correct the record, even without the right to edit.
 */
export async function isUnchangedSince(tx: Database, tbname: string, _id: string, keys: string[]): Promise<boolean> {
  if (!keys.length) return false
  // `xmin` names the transaction that last wrote a row. A save writes the record and its key in one transaction. A
  // transaction that has also written rows of `migrations` is no save: it has restored a backup, or moved the books.
  const found = await tx.query(sql`
    select from form_keys as claim join ${sourceOf(tx, tbname).table} as stored
      on stored._id = claim._id and stored.xmin = claim.xmin
    where claim.tbname = ${tbname}::text and claim.form_key = any(${keys}::text[]) and claim._id = ${_id}::text
      and claim.made > ${now() - DAY}::numeric and claim.xmin not in (select xmin from migrations)`)
  return found.length > 0
}

/** Stores the messages of a save or deletion. If its answer gets lost, the phone asks again, and gets them then. */
export const keepMessages = (tx: Database, tbname: string, key: string, _id: string, messages: string[]) =>
  tx.query(sql`
    insert into form_keys (tbname, form_key, _id, made, messages)
    values (${tbname}::text, ${key}::text, ${_id}::text, ${now()}::numeric, ${messages}::text[])
    on conflict (tbname, form_key) do update set messages = excluded.messages`)

export async function messagesOf(tx: Database, tbname: string, key: string): Promise<string[]> {
  const [found] = await tx.query<{ messages: string[] }>(sql`
    select messages from form_keys where tbname = ${tbname}::text and form_key = ${key}::text`)
  return found?.messages ?? []
}

const MONTH = 30 * DAY

export async function forgetOldSaveKeys(db: Database) {
  await db.query(sql`delete from form_keys where made < ${now() - MONTH}::numeric`)
}
