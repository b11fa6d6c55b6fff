/** What goes on naming records that the caller would delete; refuses where they are held by it. */
import { placeOf } from '#app/tables.ts'
import type { Call } from '#cloud/call.ts'
import type { Write } from '#cloud/caller/writer.ts'
import { datarOf, refuseReferences } from '#cloud/datar.ts'
import { hasWrittenTooMuch, limitedWrite } from '#cloud/limits/daily-writes.ts'
import { voucherOf } from '#cloud/posting/vouchers.ts'
import { withTimeLimit, Refusal } from '#cloud/store/index.ts'
import { usesOf } from '#cloud/writes/in-use.ts'
import { writeAs } from '#cloud/writes/index.ts'

export default async function getUses(call: Call) {
  const { db, me, body, address, settings } = call
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const datar = datarOf({ ...body, M_action: 'ShanChu' })
  refuseReferences(datar)
  const write = { db: withTimeLimit(db), me, datar, address, settings }
  const uses = await usesOf(write)
  // who has written too much today hears it when he deletes: to try it out is written, too
  if (isHeldByOthers(datar.tbname) && !(await hasWrittenTooMuch(call)))
    await limitedWrite(call, 'delete', (tx) => tryOut({ ...write, db: withTimeLimit(tx), isTried: true })).catch(
      unlessDone,
    )
  return { uses }
}

/** A person's own records are nobody else's to hold, and a voucher says itself whether it is used. */
function isHeldByOthers(tbname: string) {
  const { mainID, rowsOf } = placeOf(tbname)?.data ?? { mainID: 'uid' }
  return (mainID !== 'uid' || rowsOf === 'companies') && !voucherOf(tbname)
}

const DONE = new Error('tried out')

/** Nobody is asked whether to delete what must stay: whatever stands in the way of it says so now. */
async function tryOut(write: Write) {
  await writeAs(write)
  throw DONE
}

function unlessDone(reason: unknown) {
  if (reason !== DONE) throw reason
}
