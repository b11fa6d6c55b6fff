/** Says for whom a request counts in the limits: for its user or, if that is a stranger, for his network. */
import { isIPv6 } from 'node:net'

/** All devices of a home or an office have IPv6 addresses that begin with the same four groups. */
const GROUPS_OF_A_HOME = 4

export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:(?=\d+\.)/i, '')
  if (!isIPv6(plain)) return plain
  const [before, after] = plain
    .split('%')[0]!
    .split('::')
    .map((part) => (part ? part.split(':') : []))
  const missing = after ? Array(Math.max(0, 8 - before!.length - after.length)).fill('0') : []
  const groups = [...before!, ...missing, ...(after ?? [])].slice(0, GROUPS_OF_A_HOME)
  return `${groups.map((group) => parseInt(group, 16).toString(16)).join(':')}::`
}

export interface Client {
  who: string
  /** The visitor has not signed in, or uses the trial account, which is open to all. */
  isStranger: boolean
  /** The visitor signs in or registers. Sign-ins have their own queue, which users of the trial account can't fill. */
  signsIn: boolean
}

const SIGN_IN_FUNCTIONS = ['user-center', 'post_duanxin']

export function clientOf({ uid, isTrial }: { uid: string; isTrial: boolean }, address: string, name = ''): Client {
  if (uid && !isTrial) return { who: uid, isStranger: false, signsIn: false }
  const signsIn = SIGN_IN_FUNCTIONS.includes(name)
  return { who: `${signsIn ? 'at the door: ' : ''}${networkOf(address)}`, isStranger: true, signsIn }
}
