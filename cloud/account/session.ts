/** Sign-in tokens: random, kept only as hashes in the account's `token` list, each with an end. */
import { createHash, randomBytes } from 'node:crypto'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { findOne, lockRows, update, type Database } from '#cloud/store/index.ts'

export const ACCOUNTS = 'uni-id-users'

const VALID = 30 * 24 * 3600_000
const MOST = 20

interface Kept {
  hash: string
  end: number
}

const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')
const living = (token: unknown): Kept[] => (Array.isArray(token) ? token.filter((one) => one?.end > now()) : [])

/** A new token for the account; on the twenty-first device the oldest sign-in ends. */
export async function openSession(db: Database, uid: string, changes: Doc = {}) {
  // the account's id in front finds the account without a search
  const token = `${uid}.${randomBytes(32).toString('base64url')}`
  const tokenExpired = now() + VALID
  await db.transaction(async (tx) => {
    const [account] = await lockRows(tx, ACCOUNTS, [uid])
    const kept = [...living(account?.token).slice(1 - MOST), { hash: hashOf(token), end: tokenExpired }]
    await update(tx, ACCOUNTS, { _id: uid }, { ...changes, token: kept })
  })
  return { token, tokenExpired }
}

/** The account that a token belongs to, while both are valid. */
export async function accountOf(db: Database, token: string): Promise<Doc | undefined> {
  const uid = token.slice(0, Math.max(0, token.lastIndexOf('.')))
  const account = uid ? await findOne(db, ACCOUNTS, { _id: uid }) : undefined
  const hash = hashOf(token)
  return account && !account.writeOff_date && living(account.token).some((one) => one.hash === hash)
    ? account
    : undefined
}

/** What the app gets of an account: never its secrets. */
export function withoutSecrets(account: Doc): Doc {
  const { password: _password, token: _token, ...rest } = account
  return rest
}
