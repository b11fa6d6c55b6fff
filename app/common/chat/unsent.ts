/** The messages that the server has not confirmed. Each is stored on the phone before it is sent. */
import { TEXT, type LogItem } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { now } from '#model/clock.ts'
import {
  getStorage,
  removeFile,
  removeStorage,
  setStorage,
  storedFile,
  storedUnder,
  storeFile,
} from '#app/kit/storage.ts'
import { da, type Unsent } from '#app/common/data/da.ts'

const keyPrefix = (uid: string) => `${uid}_unsent_`
const keyOf = (id: string) => keyPrefix(da.uid) + id

export function unsent(): Unsent[] {
  if (!da.uid) return []
  return (da.unsent ??= inOrder(storedUnder(keyPrefix(da.uid))))
}

const inOrder = (all: Unsent[]) => all.sort((one, other) => one.place - other.place)

/**
 * Adds the unsent messages of other windows: a window that the user has closed can't send them.
 * If two windows send the same message, the server stores it once.
 */
export function addFromOtherWindows() {
  const idsHere = new Set(unsent().map(({ item }) => item.hasBeenSentId))
  const fromOtherWindows = da.uid
    ? storedUnder<Unsent>(keyPrefix(da.uid)).filter(({ item }) => !idsHere.has(item.hasBeenSentId))
    : []
  if (fromOtherWindows.length) da.unsent = inOrder([...unsent(), ...fromOtherWindows])
}

/** The friend's user id or, if he has no account, the id of his record. */
export const receiverOf = ({ nickname_fid, _id }: Doc): string => nickname_fid || _id

export const unsentItems = (friend: Doc): LogItem[] => unsentTo(receiverOf(friend)).map(({ item }) => item)

export const unsentTo = (receiver: string) => unsent().filter((one) => one.receiver === receiver)

export const isUnsent = (id: string) => unsent().some(({ item }) => item.hasBeenSentId === id)

/** False once another window has sent or deleted the message. */
export const isStored = ({ item }: Unsent) => getStorage(keyOf(item.hasBeenSentId)) !== undefined

/** Does nothing if the user has deleted the message meanwhile, here or in another window. */
export function storeChange(one: Unsent) {
  if (isUnsent(one.item.hasBeenSentId) && isStored(one)) write(one)
}

/** Stores a message without the address of its file: the browser forgets this address when the app is closed. */
const write = (one: Unsent) =>
  setStorage(keyOf(one.item.hasBeenSentId), one.file ? { ...one, item: { ...one.item, content: '' } } : one)

const fileOf = (id: string) => `sends ${id}`

export const keepFile = ({ item }: Unsent, file: File) => storeFile(fileOf(item.hasBeenSentId), file)
export const keptFile = ({ item }: Unsent) => storedFile(fileOf(item.hasBeenSentId))

export function addUnsent(friend: Doc, item: LogItem, more: Partial<Unsent> = {}): Unsent | undefined {
  const all = unsent()
  if (isUnsent(item.hasBeenSentId)) return undefined
  // the phone's clock may have been set back
  const place = Math.max(now(), (all.at(-1)?.place ?? 0) + 1)
  all.push({ receiver: receiverOf(friend), item, place, ...more })
  if (da.uid) write(all.at(-1)!)
  return all.at(-1)
}

export function dropUnsent(id: string) {
  const place = unsent().findIndex(({ item }) => item.hasBeenSentId === id)
  if (place < 0) return
  const [{ item }] = unsent().splice(place, 1) as [Unsent]
  removeStorage(keyOf(id))
  if (item.contentType !== TEXT) removeFile(fileOf(id))
}
