import type { Life } from './life.ts'

/** Only one window may write into a draft. These are the drafts that this window has locked, until their page closes. */
const own = new Set<string>()
/** What this window is trying to lock. If two windows try at once, the one with the higher random number gets it. */
const wanted = new Map<string, { lot: number; lose: () => void }>()
let channel: BroadcastChannel | undefined

/** If no other window objects within so many milliseconds, the lock is free. In the background they answer slowly. */
const PATIENCE = 300

function others(): BroadcastChannel | undefined {
  if (typeof BroadcastChannel === 'undefined') return undefined
  if (channel) return channel
  channel = new BroadcastChannel('held')
  channel.addEventListener('message', ({ data: { wants, lot, keeps } }) => {
    const mine = wanted.get(wants ?? keeps)
    if (own.has(wants) || (wants && mine && mine.lot > lot)) channel!.postMessage({ keeps: wants })
    else mine?.lose()
  })
  return channel
}

/** Locks a name without asking the other windows. The lock ends with the page to which `life` belongs. */
export function lock(name: string, life: Life) {
  others()
  own.add(name)
  life.onEnd(() => own.delete(name))
}

/** Asks the other windows. True if the lock was free and this page has it now; a page closed meanwhile gets none. */
export async function tryToLock(name: string, life: Life): Promise<boolean> {
  const room = others()
  if (life.ended || own.has(name) || wanted.has(name)) return false
  const isFree = await new Promise<boolean>((resolve) => {
    const lot = Math.random()
    wanted.set(name, { lot, lose: () => resolve(false) })
    room?.postMessage({ wants: name, lot })
    life.onEnd(() => resolve(false))
    setTimeout(() => resolve(true), PATIENCE)
  })
  wanted.delete(name)
  if (isFree) lock(name, life)
  return isFree
}
