/*
 * Lets several copies of the lock module compete for the same draft over a real
 * `BroadcastChannel`. A try succeeds only when its timer runs, so the tests decide by
 * `waitForObjections` when the time for objections is over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Life } from './life.ts'

/** Imitates a new window of the app: it loads its own copy of `window-lock.ts`. */
const openWindow = async () => {
  vi.resetModules()
  const { lock, tryToLock } = await import('./window-lock.ts')
  const life = new Life()
  return {
    lock: (name: string) => lock(name, life),
    tryToLock: (name: string) => tryToLock(name, life),
    close: () => life.end(),
  }
}

// Only `setTimeout` is faked: messages between the windows still arrive by themselves.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout'] }))
afterEach(() => void vi.useRealTimers())
const waitForObjections = () => vi.runAllTimers()

test('if two windows try to lock a draft at the same moment, one gets it, until that window is closed', async () => {
  const [one, other, third] = [await openWindow(), await openWindow(), await openWindow()]
  const tries = [one.tryToLock('draft'), other.tryToLock('draft')]
  // No timer has run yet, so the first try to settle can only be the one that lost to the higher
  // lot.
  expect(await Promise.race(tries)).toBe(false)
  waitForObjections()
  const got = await Promise.all(tries)
  expect(got.filter(Boolean)).toHaveLength(1)
  expect(await third.tryToLock('draft')).toBe(false)
  const [holder, loser] = got[0] ? [one, other] : [other, one]
  holder.close()
  loser.lock('another')
  const last = third.tryToLock('draft')
  // `loser` reads requests in order: once it has refused "another", it has also read the one for "draft"
  expect(await third.tryToLock('another')).toBe(false)
  waitForObjections()
  expect(await last).toBe(true)
})

test('a page that closes while it tries to lock a draft leaves it to the next one', async () => {
  vi.resetModules()
  const { tryToLock } = await import('./window-lock.ts')
  const page = new Life()
  const asked = tryToLock('draft', page)
  page.end()
  expect(await asked).toBe(false)
  // The same copy of the module is used: if the closed page had left its entry in
  // `draftsBeingLocked`, this try would fail at once.
  const next = tryToLock('draft', new Life())
  waitForObjections()
  expect(await next).toBe(true)
})
