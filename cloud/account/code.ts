/** A user proves that a phone number is his by the code that is sent to it as a text message. */
import { createHash, randomBytes, randomInt } from 'node:crypto'
import { now, startOfChinaDay } from '#model/clock.ts'
import { isMobileNumber } from '#model/phone.ts'
import { log, logError } from '#cloud/log.ts'
import { findOne, insert, lockRows, Refusal, remove, sql, update, type Database } from '#cloud/store/index.ts'
import type { Settings } from '#cloud/settings.ts'
import { countTry, takeBackTry } from './attempts.ts'
import { hashSecret, isSecret } from './password.ts'

export const CODES = 'codes'
export const CODE_COUNTS = 'T_codeCount'

const VALID_FOR = 10 * 60_000
const MOST_GUESSES = 5
const MOST_A_DAY = 3

export const isPhone = (value: unknown): value is string => typeof value === 'string' && isMobileNumber(value)

/** The server limits codes that are sent but never used, for each network and in total: text messages cost money. */
const unusedOf = (network: string) => `code ${network}`
const ALL_UNUSED = 'codes'

interface Request {
  db: Database
  settings: Settings
  network: string
  endTurn: () => void
}

/** Sends a new code. The old one is then no longer valid. */
export async function sendCode({ db, settings, network, endTurn }: Request, mobile: string): Promise<void> {
  if (settings.production && !settings.smsUrl) throw new Refusal('短信服务尚未开通', 503)
  const wait = await countTry(db, [
    { key: unusedOf(network), freeTries: 50, maxSeconds: 3600 },
    { key: ALL_UNUSED, freeTries: 500, maxSeconds: 30 },
  ])
  if (wait) throw new Refusal('操作频繁，请稍后再试！', 429)
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const hash = await hashSecret(code)
  await countCode(db, mobile, 1)
  endTurn()
  try {
    await deliver(settings, mobile, code)
  } catch (error) {
    logError('text message', error)
    // the new code was not sent: it doesn't count, and the old one stays valid
    await countCode(db, mobile, -1)
    await takeBackTry(db, [unusedOf(network), ALL_UNUSED])
    throw new Refusal('验证码发送失败，请稍后再试！', 502)
  }
  await db.transaction(async (tx) => {
    await tx.query(sql`select pg_advisory_xact_lock(hashtext(${mobile}))`)
    await remove(tx, CODES, { _id: mobile })
    await insert(tx, CODES, [
      { _id: mobile, hash, end: now() + VALID_FOR, guesses: 0, confirmed: 0, proofs: [], network },
    ])
  })
}

/** Called with 1 before a code is sent, so that requests at the same time all count, and with -1 if sending fails. */
const countCode = (db: Database, telphone: string, step: 1 | -1) =>
  db.transaction(async (tx) => {
    await tx.query(sql`select pg_advisory_xact_lock(hashtext(${telphone}))`)
    const today = await findOne(tx, CODE_COUNTS, { telphone, register_date: { $gt: startOfChinaDay(now()) } })
    const count = (today?.count ?? 0) + step
    if (count > MOST_A_DAY) throw new Refusal('操作频繁，请次日再试！', 429)
    if (today) await update(tx, CODE_COUNTS, { _id: today._id }, { count, register_date: now() })
    else if (step > 0) await insert(tx, CODE_COUNTS, [{ telphone, count, register_date: now() }])
  })

async function deliver({ smsUrl, smsKey }: Settings, mobile: string, code: string) {
  if (!smsUrl) return log(`Code for ${mobile}: ${code}`)
  const sent = await fetch(smsUrl, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${smsKey}` },
    body: JSON.stringify({ mobile, code }),
    signal: AbortSignal.timeout(20_000),
  })
  if (!sent.ok) throw new Error(`The text message service answered ${sent.status}`)
}

const hashOf = (proof: string) => createHash('sha256').update(proof).digest('hex')

/** `wrong`: this is not the code that was sent. `over`: the code is too old, used, or guessed at too often. */
export type Unproved = 'wrong' | 'over'

/** Returns a proof each time a user sends the right code. A guess counts before it is checked. */
export async function confirmCode(db: Database, mobile: unknown, code: unknown): Promise<{ proof: string } | Unproved> {
  if (!isPhone(mobile)) return 'wrong'
  const stored = await db.transaction(async (tx) => {
    const [record] = await lockRows(tx, CODES, [mobile])
    if (!record || record.end < now() || record.guesses >= MOST_GUESSES) return
    await update(tx, CODES, { _id: mobile }, { guesses: record.guesses + 1 })
    return record
  })
  const isRight = await isSecret(code, stored?.hash)
  if (!stored || (!isRight && stored.guesses + 1 >= MOST_GUESSES)) return 'over'
  if (!isRight) return 'wrong'
  const proof = randomBytes(24).toString('base64url')
  const content = { confirmed: now(), guesses: 0, $push: { proofs: hashOf(proof) } }
  return (await update(db, CODES, { _id: mobile, hash: stored.hash }, content)) ? { proof } : 'over'
}

/** Refuses a user who has not proved his number in the last ten minutes. Each proof serves one change, made in `tx`. */
export async function useProof(tx: Database, mobile: string, proof: unknown): Promise<void> {
  const [record] = await lockRows(tx, CODES, [mobile])
  const isHis = typeof proof === 'string' && record?.proofs?.includes(hashOf(proof))
  if (!isHis || record!.confirmed < now() - VALID_FOR) throw new Refusal('请先验证手机')
  await remove(tx, CODES, { _id: mobile })
  await takeBackTry(tx, [unusedOf(record!.network), ALL_UNUSED])
}
