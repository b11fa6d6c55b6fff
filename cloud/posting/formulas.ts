/** Remembers by which formula goods were counted in a second unit, to offer it the next time. */
import { createHash } from 'node:crypto'
import { now } from '#model/clock.ts'
import { RECORD_KEY, type Doc } from '#model/request.ts'
import { find, insert, merge, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import type { Voucher } from './vouchers.ts'

const TABLE = 'T_formula'
const WHAT = ['tbname', 'unit', 'formula', 'conUnit', 'sid', 'gid'] as const

/** Made of what may be remembered once only, also when two people use it for the first time at once. */
const keyOf = (formula: Doc) =>
  createHash('sha256')
    .update(JSON.stringify(WHAT.map((field) => formula[field] ?? '')))
    .digest('hex')

export async function rememberFormulas(tx: Database, { tbname }: Voucher, { uid, gid }: Clerk, lines: Doc[]) {
  const used = new Map<string, Doc>()
  for (const { formula, unit = '', conUnit = '', productId: sid } of lines) {
    if (!formula || !sid) continue
    const one = { tbname, unit, formula, conUnit, sid, gid }
    used.set(keyOf(one), { ...one, uid, register_date: now(), up_time: now() })
  }
  if (!used.size) return
  const sids = [...used.values()].map(({ sid }) => sid)
  const known = (await find(tx, TABLE, { gid, sid: { $in: sids } })).flatMap((one) => {
    const again = used.get(keyOf(one))
    used.delete(keyOf(one))
    return again ? [{ ...again, _id: one._id }] : []
  })
  await merge(tx, TABLE, known)
  const fresh = [...used].map(([key, one]) => ({ ...one, [RECORD_KEY]: key }))
  if (fresh.length) await insert(tx, TABLE, fresh)
}
