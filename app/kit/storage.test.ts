import { expect, test, vi } from 'vitest'
import { getStorage, openStorage, setStorage } from './storage.ts'

function answer(result: unknown, event = 'onsuccess') {
  const request: any = { result }
  queueMicrotask(() => request[event]())
  return request
}

/** The texts in the browser's database. If its connection is lost, the app must close it before it can store more. */
const databaseTexts = new Map<string, string>()
let isConnectionLost = false
const store = {
  getAllKeys: () => answer(['me_friendList']),
  getAll: () => answer(undefined, 'onerror'),
  put(text: string, key: string) {
    databaseTexts.set(key, text)
    return answer(key)
  },
}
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
vi.stubGlobal('localStorage', { 'app:token': '"me.1"', getItem: () => '"me.1"', removeItem: () => {} })
let hearOfChange = (_: { key: string; newValue: string | null }) => {}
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

test('a long form that another tab stores in place of a short one is here, too, until that tab removes it', async () => {
  const hear = hearOfChange
  hear({ key: 'app:form', newValue: '"short"' })
  vi.resetModules()
  const other = await import('./storage.ts')
  await other.openStorage()
  const long = 'x'.repeat(60_000)
  other.setStorage('form', long)
  await expect.poll(() => getStorage('form')).toBe(long)
  // the browser may tell only now that the short form is gone
  hear({ key: 'app:form', newValue: null })
  expect(getStorage('form')).toBe(long)
  other.removeStorage('form')
  await expect.poll(() => getStorage('form')).toBeUndefined()
})
