import type { Life } from './life.ts'

/** The drafts of the forms that are open in this window: no other form may restore them. */
const lockedDrafts = new Set<string>()
/** The drafts that this window tries to lock. If two windows try at once, the higher random number (`lot`) wins. */
const draftsBeingLocked = new Map<string, { lot: number; lose: () => void }>()
let channel: BroadcastChannel | undefined

/** A draft is free if no other window claims it within this time. A window in the background answers slowly. */
const OBJECT_WITHIN = 300

function openChannel(): BroadcastChannel | undefined {
  if (typeof BroadcastChannel === 'undefined') return undefined
  if (channel) return channel
  channel = new BroadcastChannel('held')
  channel.addEventListener('message', ({ data: { wants, lot, keeps } }) => {
    const mine = draftsBeingLocked.get(wants ?? keeps)
    const isTaken = lockedDrafts.has(wants) || (wants && mine && mine.lot > lot)
    if (isTaken) channel!.postMessage({ keeps: wants })
    else mine?.lose()
  })
  return channel
}

/** Locks the draft of an open form until its page closes. */
export function lock(name: string, life: Life) {
  openChannel()
  lockedDrafts.add(name)
  life.onEnd(() => lockedDrafts.delete(name))
}

/** Locks a draft that a form wants to restore. False if another form has it, or if the page is closed meanwhile. */
export async function tryToLock(name: string, life: Life): Promise<boolean> {
  const toOthers = openChannel()
  if (life.ended || lockedDrafts.has(name) || draftsBeingLocked.has(name)) return false
  const isFree = await new Promise<boolean>((resolve) => {
    const lot = Math.random()
    draftsBeingLocked.set(name, { lot, lose: () => resolve(false) })
    toOthers?.postMessage({ wants: name, lot })
    life.onEnd(() => resolve(false))
    setTimeout(() => resolve(true), OBJECT_WITHIN)
  })
  draftsBeingLocked.delete(name)
  if (isFree) lock(name, life)
  return isFree
}
