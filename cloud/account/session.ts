/** Sign-ins. The account keeps only the hash of each token, with the time when it ends, in its list `token`. */
import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { findOne, lockRows, update, type Database } from '#cloud/store/index.ts'

export const ACCOUNTS = 'uni-id-users'

const VALID_FOR = 30 * DAY
const MOST_SIGN_INS = 200

interface Session {
  hash: string
  end: number
}

const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')
const unexpired = (token: unknown): Session[] => (Array.isArray(token) ? token.filter((one) => one?.end > now()) : [])

const sessionsOf = (account?: Doc) => (account && !account.writeOff_date ? unexpired(account.token) : [])

export async function openSession(db: Database, uid: string, changes: Doc = {}) {
  // the token begins with the account's id: by that the server finds the account without a search
  const token = `${uid}.${randomBytes(32).toString('base64url')}`
  const tokenExpired = now() + VALID_FOR
  await db.transaction(async (tx) => {
    const [account] = await lockRows(tx, ACCOUNTS, [uid])
    const kept = [...unexpired(account?.token).slice(1 - MOST_SIGN_INS), { hash: hashOf(token), end: tokenExpired }]
    await update(tx, ACCOUNTS, { _id: uid }, { ...changes, token: kept })
  })
  return { token, tokenExpired }
}

/** Signs the user out on one device. Returns his id, unless he was signed out already. */
export async function closeSession(db: Database, token: string): Promise<string | undefined> {
  const [uid, hash] = [uidOf(token), hashOf(token)]
  return db.transaction(async (tx) => {
    const [account] = uid ? await lockRows(tx, ACCOUNTS, [uid]) : []
    const sessions = unexpired(account?.token)
    if (!sessions.some((one) => one.hash === hash)) return undefined
    await update(tx, ACCOUNTS, { _id: uid }, { token: sessions.filter((one) => one.hash !== hash) })
    return uid
  })
}

const uidOf = (token: string) => token.slice(0, Math.max(0, token.lastIndexOf('.')))

/** The account of a valid token. A user who opens the app at least once in 30 days stays signed in. */
export async function accountOf(db: Database, token: string): Promise<Doc | undefined> {
  const uid = uidOf(token)
  const account = uid ? await findOne(db, ACCOUNTS, { _id: uid }) : undefined
  const hash = hashOf(token)
  const session = sessionsOf(account).find((one) => one.hash === hash)
  // a sign-in is prolonged once a day at most. If the database can't store that, the user stays signed in all the same
  if (session && session.end < now() + VALID_FOR - DAY) await prolong(db, uid, hash).catch(() => {})
  return session && account
}

/** A sign-in that the user has ended in another window meanwhile stays ended. */
const prolong = (db: Database, uid: string, hash: string) =>
  db.transaction(async (tx) => {
    const [account] = await lockRows(tx, ACCOUNTS, [uid])
    const token = unexpired(account?.token).map((one) => (one.hash === hash ? { hash, end: now() + VALID_FOR } : one))
    await update(tx, ACCOUNTS, { _id: uid }, { token })
  })

const TICKET_VALID_FOR = 60_000

/** Phones send this ticket, not the token, in the address of the message socket: a log may show the address. */
export function ticketFor(token: string): string {
  const [uid, end] = [uidOf(token), now() + TICKET_VALID_FOR]
  return `${uid}.${end}.${sign(uid, end, hashOf(token))}`
}

const sign = (uid: string, end: number | string, hash: string) =>
  createHmac('sha256', hash).update(`${uid}.${end}`).digest('base64url')

export async function sessionOfTicket(
  db: Database,
  ticket: string,
): Promise<{ uid: string; hash: string } | undefined> {
  const [, uid, end, signature] = /^(.+)\.(\d+)\.([\w-]{43})$/.exec(ticket) ?? []
  if (!uid || Number(end) < now()) return undefined
  const given = Buffer.from(signature!)
  const isSigned = ({ hash }: Session) => timingSafeEqual(given, Buffer.from(sign(uid, end!, hash)))
  const session = sessionsOf(await findOne(db, ACCOUNTS, { _id: uid })).find(isSigned)
  return session && { uid, hash: session.hash }
}

export const isSignedIn = async (db: Database, { uid, hash }: { uid: string; hash: string }) =>
  sessionsOf(await findOne(db, ACCOUNTS, { _id: uid })).some((one) => one.hash === hash)

export function withoutSecrets(account: Doc): Doc {
  const { password: _password, token: _token, ...rest } = account
  return rest
}
