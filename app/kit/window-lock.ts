import type { Life } from './life.ts'

/** What this window has locked: pages in other windows leave it alone. Locks end with their window. */
const own = new Set<string>()
/** What this window tries to lock. If two windows try at once, the higher lot wins. */
const wanted = new Map<string, { lot: number; lose: () => void }>()
let channel: BroadcastChannel | undefined

/** A window in the background takes so many milliseconds to answer. */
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

/** The lock ends with the page. */
export function lock(name: string, life: Life) {
  others()
  own.add(name)
  life.onEnd(() => own.delete(name))
}

/** Resolves whether the lock was free, and is this page's now. A page that closes meanwhile does not get it. */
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
