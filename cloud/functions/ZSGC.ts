/** The data function reads and writes all tables, but forms save vouchers by `setSave`, and chats use `sendChat`. */
import type { ZsgcResult } from '#model/request.ts'
import { viewsOf } from '#cloud/access/index.ts'
import { countTry, takeBackTry } from '#cloud/account/attempts.ts'
import { unmaskPhoneNumbers } from '#cloud/account/phone-numbers.ts'
import type { Call } from '#cloud/call.ts'
import { withNewestItems } from '#cloud/chat/items.ts'
import { datarOf, refuseConditionsOnOtherTables } from '#cloud/datar.ts'
import { hasWrittenTooMuch, withByteCount } from '#cloud/limits/daily-writes.ts'
import { voucherOf } from '#cloud/posting/vouchers.ts'
import { withTimeLimit, read, Refusal, type Database } from '#cloud/store/index.ts'
import { firstAnswer, saveOrAnswer } from '#cloud/writes/lost-answers.ts'
import { refuseSignedOut, writeAs } from '#cloud/writes/index.ts'

const WRITES: Partial<Record<string, 'add' | 'change' | 'delete'>> = {
  TianJia: 'add',
  XiuGai: 'change',
  ShanChu: 'delete',
  MoRen: 'change',
}

export default async function ZSGC(call: Call): Promise<ZsgcResult> {
  const { db, me, body, address, network, callers, settings } = call
  const datar = datarOf(body)
  if (!Object.hasOwn(WRITES, datar.M_action)) {
    const found = await read(db, datar, viewsOf(db, me, datar, network))
    if (datar.M_action !== 'ChaXun') return success(found)
    await unmaskPhoneNumbers(db, me, datar.tbname, found.data ?? [])
    return success(await withNewestItems(db, me.uid, datar.tbname, found))
  }
  refuseSignedOut(me, datar)
  refuseConditionsOnOtherTables(datar)
  // A phone that got no answer to its save asks for the answer later. Then `stored` is the id of the saved record.
  const write = (countBytes?: Database['countBytes']) =>
    saveOrAnswer(call, WRITES[datar.M_action]!, datar.tbname, (tx, stored) =>
      stored
        ? firstAnswer(tx, datar, stored)
        : writeAs({ db: withTimeLimit(countBytes ? withByteCount(tx, countBytes) : tx), me, datar, address, settings }),
    )
  const isDeletion = datar.M_action === 'ShanChu' && me.uid
  // A user who has written too much today can still delete. But many failed deletions, even small ones, make him wait.
  const leastBytes = isDeletion && (await hasWrittenTooMuch(call)) ? 0 : MANY_BYTES
  const data = await (isDeletion && (!leastBytes || voucherOf(datar.tbname))
    ? countingFailures(db, me.uid, leastBytes, write)
    : write())
  await callers.forgetRightsAfter(datar, me)
  return success(Object.keys(data).length ? data : undefined)
}

/**
 * A user has to wait after twenty failed deletions that have each written `leastBytes` or more. The deletion of
 * a delivery, for example, also changes the stock of its goods. If it fails, the database undoes these changes, but
 * they take up disk space for hours.
 */
async function countingFailures<T>(
  db: Database,
  uid: string,
  leastBytes: number,
  write: (countBytes: NonNullable<Database['countBytes']>) => Promise<T>,
): Promise<T> {
  const key = `undone ${uid}`
  const wait = await countTry(db, [{ key, freeTries: 20, maxSeconds: 3600 }])
  if (wait) throw new Refusal(`删除失败次数过多，请 ${wait} 秒后再试`, 429)
  let [bytes, isDone] = [0, false]
  try {
    const data = await write((more) => (bytes += more))
    isDone = true
    return data
  } finally {
    if (isDone || bytes < leastBytes) await takeBackTry(db, [key])
  }
}

const MANY_BYTES = 100_000

const success = (data: ZsgcResult['data']): ZsgcResult => ({ code: 200, msg: '操作成功', ...(data && { data }) })
