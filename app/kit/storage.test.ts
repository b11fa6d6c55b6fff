import { expect, test, vi } from 'vitest'
import { getStorage, openStorage } from './storage.ts'

test('an app starts with what is there, also when its browser cannot read the rest', async () => {
  const answer = (result: unknown, event = 'onsuccess') => {
    const request: any = { result }
    queueMicrotask(() => request[event]())
    return request
  }
  const store = { getAllKeys: () => answer(['me_friendList']), getAll: () => answer(undefined, 'onerror') }
  vi.stubGlobal('indexedDB', { open: () => answer({ transaction: () => ({ objectStore: () => store }) }) })
  vi.stubGlobal('localStorage', { 'app:token': '"me.1"', getItem: () => '"me.1"' })
  vi.stubGlobal('addEventListener', () => {})
  await openStorage()
  expect(getStorage('token')).toBe('me.1')
})
