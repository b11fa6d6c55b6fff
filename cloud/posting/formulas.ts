/**
 * Stores the formulas by which users convert units. When a user enters the same two units on another line, the app
 * fills in the formula that was used last.
 */
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { find, insert, merge, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import type { Voucher } from './vouchers.ts'

const TABLE = 'T_formula'
/** Formulas with the same values in these fields are stored once; `sid` is the id of the goods. */
const IDENTITY = ['tbname', 'unit', 'formula', 'conUnit', 'sid', 'gid'] as const

const keyOf = (formula: Doc) => JSON.stringify(IDENTITY.map((field) => formula[field] ?? ''))

/** The caller has locked the goods, so that two saves don't store the same formula twice. */
export async function rememberFormulas(tx: Database, { tbname }: Voucher, { uid, gid }: Clerk, lines: Doc[]) {
  const usedFormulas = new Map<string, Doc>()
  for (const { formula, unit = '', conUnit = '', productId: sid } of lines) {
    if (!formula || !sid) continue
    const one = { tbname, unit, formula, conUnit, sid, gid }
    usedFormulas.set(keyOf(one), { ...one, uid, register_date: now(), up_time: now() })
  }
  if (!usedFormulas.size) return
  const sids = [...usedFormulas.values()].map(({ sid }) => sid)
  const storedBefore = (await find(tx, TABLE, { gid, sid: { $in: sids } })).flatMap((one) => {
    const usedAgain = usedFormulas.get(keyOf(one))
    usedFormulas.delete(keyOf(one))
    return usedAgain ? [{ ...usedAgain, _id: one._id }] : []
  })
  await merge(tx, TABLE, storedBefore)
  if (usedFormulas.size) await insert(tx, TABLE, [...usedFormulas.values()])
}
