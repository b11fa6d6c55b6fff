/*
 * Runs the storage code against fakes of IndexedDB and `localStorage`, which are in place before
 * the first test calls `openStorage`. The tests depend on their order: the first opens the storage
 * and registers the listener for changes that the last one calls. Large values travel between the
 * two copies of the module over a real `BroadcastChannel`.
 */
import { expect, test, vi } from 'vitest'
import { getStorage, openStorage, setStorage } from './storage.ts'

/**
 * Calls the handler in a microtask, since the code under test assigns `onsuccess` and `onerror`
 * only after it has the request.
 */
function answer(result: unknown, event = 'onsuccess') {
  const request: any = { result }
  queueMicrotask(() => request[event]())
  return request
}

const databaseTexts = new Map<string, string>()
/** While this is true, the database stores nothing. The app has to close the lost connection and open a new one. */
let isConnectionLost = false
const store = {
  getAllKeys: () => answer(['me_friendList']),
  getAll: () => answer(undefined, 'onerror'),
  put(text: string, key: string) {
    databaseTexts.set(key, text)
    return answer(key)
  },
}
/**
 * Throws while the connection is lost, so `inDatabase` calls `close()`, which ends the loss, and
 * its second try succeeds.
 */
function transaction() {
  if (isConnectionLost) throw new Error('lost')
  return {
    objectStore: () => store,
    set oncomplete(over: () => void) {
      queueMicrotask(over)
    },
  }
}
vi.stubGlobal('indexedDB', { open: () => answer({ transaction, close: () => (isConnectionLost = false) }) })
// `openStorage` finds the token through `Object.keys`, so it must be a property too. Without a
// `setItem`, each attempt to write throws, as when the storage is full.
vi.stubGlobal('localStorage', {
  'app:token': '"me.1"',
  getItem: (key: string) => (key === 'app:token' ? '"me.1"' : null),
  removeItem: () => {},
})
let hearOfChange = (_: { key: string; oldValue?: string; newValue: string | null }) => {}
vi.stubGlobal('addEventListener', (_: string, listener: typeof hearOfChange) => (hearOfChange = listener))

test('the app starts with its small values, also when the browser cannot read the large ones', async () => {
  await openStorage()
  expect(getStorage('token')).toBe('me.1')
})

test('a long form is kept also when the phone has closed the database while the app was open', async () => {
  isConnectionLost = true
  setStorage('draft', 'x'.repeat(60_000))
  await expect.poll(() => databaseTexts.has('draft')).toBe(true)
})

test.each([
  ['a long form that another tab has stored in place of a short one', 'x'.repeat(60_000)],
  ['a form that another tab has stored while the browser’s small storage was full', 'changed'],
])('a tab can read %s, until the other tab deletes the form', async (_, newForm) => {
  // Kept now, because `openStorage` of the other tab replaces `hearOfChange` with its own
  // listener.
  const hear = hearOfChange
  hear({ key: 'app:form', newValue: '"short"' })
  vi.resetModules()
  const other = await import('./storage.ts')
  await other.openStorage()
  other.setStorage('form', newForm)
  await expect.poll(() => getStorage('form')).toBe(newForm)
  // the browser may tell only now that the short form is gone
  hear({ key: 'app:form', oldValue: '"short"', newValue: null })
  // The text in memory no longer equals `oldValue`, so the late event deletes nothing.
  expect(getStorage('form')).toBe(newForm)
  other.removeStorage('form')
  await expect.poll(() => getStorage('form')).toBeUndefined()
})
