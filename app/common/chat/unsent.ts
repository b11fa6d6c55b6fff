/** What the user has written and the back end has not confirmed. Each message is on the phone before it is sent. */
import type { LogItem } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { now } from '#model/clock.ts'
import { getStorage, removeStorage, setStorage, storedUnder } from '#app/kit/storage.ts'
import { da, type Unsent } from '#app/common/data/da.ts'

const under = (uid: string) => `${uid}_unsent_`
const keyOf = (id: string) => under(da.uid) + id

/** In the order written, also before the app was last closed. */
export function unsent(): Unsent[] {
  if (!da.uid) return []
  return (da.unsent ??= inOrder(storedUnder(under(da.uid))))
}

const inOrder = (all: Unsent[]) => all.sort((one, other) => one.place - other.place)

/** Another window may have been closed on the way: what it has left is sent from here. */
export function takeOver() {
  const known = new Set(unsent().map(({ item }) => item.hasBeenSentId))
  const left = da.uid ? storedUnder<Unsent>(under(da.uid)).filter(({ item }) => !known.has(item.hasBeenSentId)) : []
  if (left.length) da.unsent = inOrder([...unsent(), ...left])
}

/** Friends without an account have no id to write to, but each a chat of his own. */
export const addressOf = ({ nickname_fid, _id }: Doc): string => nickname_fid || _id

export const waitingIn = (friend: Doc): LogItem[] => unsentTo(addressOf(friend)).map(({ item }) => item)

export const unsentTo = (receiver: string) => unsent().filter((one) => one.receiver === receiver)

export const keepUnsent = (one: Unsent) => setStorage(keyOf(one.item.hasBeenSentId), one)

export function addUnsent(friend: Doc, item: LogItem) {
  const others = unsent()
  if (others.some((one) => one.item.hasBeenSentId === item.hasBeenSentId)) return
  // a clock may have been set back
  const place = Math.max(now(), (others.at(-1)?.place ?? 0) + 1)
  others.push({ receiver: addressOf(friend), item, place })
  keepUnsent(others.at(-1)!)
}

export function dropUnsent(id: string) {
  const place = unsent().findIndex(({ item }) => item.hasBeenSentId === id)
  if (place < 0) return
  unsent().splice(place, 1)
  removeStorage(keyOf(id))
}

/** What another window has sent or deleted is not sent from here. */
export function nextTo(receiver: string): Unsent | undefined {
  const next = unsentTo(receiver).find(({ isRefused }) => !isRefused)
  if (!next || getStorage(keyOf(next.item.hasBeenSentId))) return next
  dropUnsent(next.item.hasBeenSentId)
  return nextTo(receiver)
}
