/**
 * New companies get departments, positions, shifts and wage items. A company that has deleted all its shifts, for
 * example, gets the default shifts again.
 */
import { places } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { Column, TableData } from '#model/table.ts'
import type { Writer } from '#cloud/caller/writer.ts'
import { count, findOne, insert, Refusal, sql, type Database } from '#cloud/store/index.ts'

const MOST_COMPANIES = 3

export const foundCompany: Writer = async (write, writeAsUsual) => {
  const { db, me, datar } = write
  if (Array.isArray(datar.contentObj)) throw new Refusal('一次只能添加一个集团', 400)
  await db.query(sql`select pg_advisory_xact_lock(hashtext(${`companies ${me.uid}`}))`)
  const earlierCompanies = await count(db, 'T_group', { uid: me.uid })
  const reply = await writeAsUsual(write)
  const isNew = (await count(db, 'T_group', { uid: me.uid })) > earlierCompanies
  // a phone that repeats the request for the third company gets the first answer, and no refusal
  if (isNew && earlierCompanies >= MOST_COMPANIES) throw new Refusal('记录量超限，不能再添加！')
  if (isNew) await addDefaultRows(db, reply.id!, me.uid)
  return reply
}

/** Called when a user opens the company: many of its people may do so at the same time. */
export async function restoreDefaultRows(tx: Database, gid: string) {
  await tx.query(sql`select pg_advisory_xact_lock(hashtext(${`furnish ${gid}`}))`)
  const company = await findOne(tx, 'T_group', { _id: gid })
  if (company) await addDefaultRows(tx, gid, company.uid)
}

/** Writes the default rows of all tables that have none in this company. */
export async function addDefaultRows(db: Database, gid: string, uid: string) {
  const writtenTables = new Set<string>()
  for (const { data } of places) {
    const rows = writtenTables.has(data.tbname) ? [] : defaultRows(data, { gid, uid })
    writtenTables.add(data.tbname)
    if (rows.length && !(await findOne(db, data.tbname, { gid }))) await insert(db, data.tbname, rows)
  }
}

function defaultRows({ tb_options, mainID, defaultData = {}, startsEmpty }: TableData, owner: Doc): Doc[] {
  // pairs of a field and its values in all rows
  const lists = Object.entries(defaultData)
  if (mainID === 'uid' || startsEmpty || !tb_options) return []
  const founded = now()
  return (lists[0]?.[1] ?? []).map((_, at) => {
    // lists show the newest first: with falling times the rows keep their order
    const time = founded - at
    const ownFields: Doc = { ...owner, register_date: time, up_time: time }
    const blank = tb_options.columns
      .filter(({ id }) => id !== '_id')
      .map((column) => [column.id, firstValueOf(column, ownFields)])
    return { ...Object.fromEntries(blank), ...Object.fromEntries(lists.map(([field, values]) => [field, values[at]])) }
  })
}

const firstValueOf = ({ id, defaultVal }: Column, given: Doc) => given[id] ?? (defaultVal || '')
