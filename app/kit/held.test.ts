import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Life } from './life.ts'

/** As another window loads it, for a page of its own. */
const open = async () => {
  vi.resetModules()
  const { hold, take } = await import('./held.ts')
  const life = new Life()
  return { hold: (name: string) => hold(name, life), take: (name: string) => take(name, life), close: () => life.end() }
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout'] }))
afterEach(() => void vi.useRealTimers())
/** Nobody has said anything against it for as long as a window waits. */
const silence = () => vi.runAllTimers()

test('of the windows that want something at once one has it, until it lets go', async () => {
  const [one, other, third] = [await open(), await open(), await open()]
  const tries = [one.take('draft'), other.take('draft')]
  expect(await Promise.race(tries)).toBe(false)
  silence()
  const got = await Promise.all(tries)
  expect(got.filter(Boolean)).toHaveLength(1)
  expect(await third.take('draft')).toBe(false)
  const [holder, loser] = got[0] ? [one, other] : [other, one]
  holder.close()
  loser.hold('another')
  const last = third.take('draft')
  // a window that has answered this has heard the question before it, too
  expect(await third.take('another')).toBe(false)
  silence()
  expect(await last).toBe(true)
})

test('a page that closes while it asks for something leaves it to the next one', async () => {
  vi.resetModules()
  const { take } = await import('./held.ts')
  const page = new Life()
  const asked = take('draft', page)
  page.end()
  expect(await asked).toBe(false)
  const next = take('draft', new Life())
  silence()
  expect(await next).toBe(true)
})
