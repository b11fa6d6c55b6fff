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

export interface Asker {
  who: string
  /** Not signed in, or with the trial account, which is open to all the world: only his network tells him from others. */
  isAnybody: boolean
}

export function askerOf({ uid, isTrial }: { uid: string; isTrial: boolean }, address: string): Asker {
  const isAnybody = !uid || isTrial
  return { who: isAnybody ? networkOf(address) : uid, isAnybody }
}
