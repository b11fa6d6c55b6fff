import type { Life } from './life.ts'

/** What one window of the app has in hand, and others leave alone. One that has ended holds nothing. */
const own = new Set<string>()
/** What this window would like to have. Two may ask at the same moment: then the higher lot decides. */
const wanted = new Map<string, { lot: number; lose: () => void }>()
let channel: BroadcastChannel | undefined

/** A window in the background takes a moment to answer. */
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

/** For as long as a page lives. */
export function lock(name: string, life: Life) {
  others()
  own.add(name)
  life.onEnd(() => own.delete(name))
}

/** Resolves whether it was free, and is held now. A page that closes meanwhile wants it no more. */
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
