/** Before a user deletes records, he reads how many other records refer to them, or why they must stay. */
import { placeOf } from '#app/tables.ts'
import type { Call } from '#cloud/call.ts'
import type { Write } from '#cloud/caller/writer.ts'
import { datarOf, refuseConditionsOnOtherTables } from '#cloud/datar.ts'
import { hasWrittenTooMuch, limitedWrite } from '#cloud/limits/daily-writes.ts'
import { voucherOf } from '#cloud/posting/vouchers.ts'
import { withTimeLimit, Refusal } from '#cloud/store/index.ts'
import { usesOf } from '#cloud/writes/in-use.ts'
import { writeAs } from '#cloud/writes/index.ts'

export default async function getUses(call: Call) {
  const { db, me, body, address, settings } = call
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const datar = datarOf({ ...body, M_action: 'ShanChu' })
  refuseConditionsOnOtherTables(datar)
  const write = { db: withTimeLimit(db), me, datar, address, settings }
  const uses = await usesOf(write)
  // `tryOut` counts as a write, so the server skips it for a user who has reached today's limit. If a record must stay,
  // this user reads the reason only after he has confirmed the deletion.
  if (mayBeUsed(datar.tbname) && !(await hasWrittenTooMuch(call)))
    await limitedWrite(call, 'delete', (tx) =>
      tryOut({ ...write, db: withTimeLimit(tx), isTrialDeletion: true }),
    ).catch(ignoreUndo)
  return { uses }
}

/**
 * A user can always delete his personal records, except companies. Vouchers need no `tryOut`: their field `used` says
 * whether they must stay.
 */
function mayBeUsed(tbname: string) {
  const { mainID, rowsOf } = placeOf(tbname)?.data ?? { mainID: 'uid' }
  return (mainID !== 'uid' || rowsOf === 'companies') && !voucherOf(tbname)
}

const UNDO = new Error('undo')

/** Deletes the records and undoes that: so the user reads why they must stay before he agrees to delete them. */
async function tryOut(write: Write) {
  await writeAs(write)
  throw UNDO
}

function ignoreUndo(reason: unknown) {
  if (reason !== UNDO) throw reason
}
