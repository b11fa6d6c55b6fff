import type { Life } from './life.ts'

/** Only one window of the browser may write into a draft. These are locked by this one, until their page is closed. */
const locked = new Set<string>()
/** If two windows try at once, the one with the higher random number (`lot`) gets the lock. */
const trying = new Map<string, { lot: number; lose: () => void }>()
let channel: BroadcastChannel | undefined

/** If no other window objects within so many milliseconds, the lock is free. One in the background answers slowly. */
const OBJECT_WITHIN = 300

function otherWindows(): BroadcastChannel | undefined {
  if (typeof BroadcastChannel === 'undefined') return undefined
  if (channel) return channel
  channel = new BroadcastChannel('held')
  channel.addEventListener('message', ({ data: { wants, lot, keeps } }) => {
    const mine = trying.get(wants ?? keeps)
    if (locked.has(wants) || (wants && mine && mine.lot > lot)) channel!.postMessage({ keeps: wants })
    else mine?.lose()
  })
  return channel
}

/** Locks a name without asking the other windows. The lock ends with the page to which `life` belongs. */
export function lock(name: string, life: Life) {
  otherWindows()
  locked.add(name)
  life.onEnd(() => locked.delete(name))
}

/** True if no other window has the lock: this page has it now, unless it was closed meanwhile. */
export async function tryToLock(name: string, life: Life): Promise<boolean> {
  const room = otherWindows()
  if (life.ended || locked.has(name) || trying.has(name)) return false
  const isFree = await new Promise<boolean>((resolve) => {
    const lot = Math.random()
    trying.set(name, { lot, lose: () => resolve(false) })
    room?.postMessage({ wants: name, lot })
    life.onEnd(() => resolve(false))
    setTimeout(() => resolve(true), OBJECT_WITHIN)
  })
  trying.delete(name)
  if (isFree) lock(name, life)
  return isFree
}
