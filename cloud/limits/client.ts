/** Whom limits count: people where they are known, and networks where they aren't. */
import { isIPv6 } from 'node:net'

/** Groups of an IPv6 address that name a home or an office: it has all addresses behind them to itself. */
const HOME = 4

/** Who an address belongs to, as far as limits go. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:(?=\d+\.)/i, '')
  if (!isIPv6(plain)) return plain
  const [before, after] = plain
    .split('%')[0]!
    .split('::')
    .map((part) => (part ? part.split(':') : []))
  // "::" stands for as many zeros as are missing
  const missing = after ? Array(Math.max(0, 8 - before!.length - after.length)).fill('0') : []
  const groups = [...before!, ...missing, ...(after ?? [])].slice(0, HOME)
  return `${groups.map((group) => parseInt(group, 16).toString(16)).join(':')}::`
}

export interface Client {
  who: string
  /** Not signed in, or with the trial account, which is open to all the world: only his network tells him from others. */
  isStranger: boolean
  /** He may be somebody whose work waits for him: those who only look around hold him up by nothing. */
  signsIn: boolean
}

/** What it takes to sign in or up. */
const AT_THE_DOOR = ['user-center', 'post_duanxin']

/** Who asks for what the function of this name gives. */
export function clientOf({ uid, isTrial }: { uid: string; isTrial: boolean }, address: string, name = ''): Client {
  if (uid && !isTrial) return { who: uid, isStranger: false, signsIn: false }
  const signsIn = AT_THE_DOOR.includes(name)
  return { who: `${signsIn ? 'at the door: ' : ''}${networkOf(address)}`, isStranger: true, signsIn }
}
