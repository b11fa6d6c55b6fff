/** Passwords and codes are stored as hashes, from which they can't be read. */
import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto'

const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 }

const derive = (secret: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) =>
    scrypt(secret.normalize(), salt, 32, COST, (error, key) => (error ? reject(error) : resolve(key))),
  )

export const WRONG_PASSWORD_LENGTH = '密码长度应为6到200位'

export const isPassword = (value: unknown): value is string =>
  typeof value === 'string' && value.length >= 6 && value.length <= 200

export async function hashSecret(secret: string): Promise<string> {
  const salt = randomBytes(16)
  return `scrypt:${salt.toString('base64url')}:${(await derive(secret, salt)).toString('base64url')}`
}

const NO_ACCOUNT = `scrypt:${'A'.repeat(22)}:${'A'.repeat(43)}`

/** If no secret is stored, the answer takes just as long: its time must not tell strangers who has an account. */
export async function isSecret(secret: unknown, stored: unknown): Promise<boolean> {
  const hasSecret = typeof stored === 'string' && stored.startsWith('scrypt:')
  const [, salt, key] = (hasSecret ? stored : NO_ACCOUNT).split(':')
  const typed = typeof secret === 'string' && secret.length <= 200 ? secret : ''
  const derived = await derive(typed, Buffer.from(salt!, 'base64url'))
  const expected = Buffer.from(key!, 'base64url')
  return derived.length === expected.length && timingSafeEqual(derived, expected) && hasSecret && typed !== ''
}
