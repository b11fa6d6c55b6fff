import { afterEach, beforeEach, expect, test, vi } from 'vitest'

/** As another window loads it. */
const open = async () => {
  vi.resetModules()
  return import('./held.ts')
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
  const [holder] = [one, other].filter((_, at) => got[at])
  holder!.hold('draft')()
  holder!.hold('another')
  const last = third.take('draft')
  // whoever has answered this has heard the question before it, too
  expect(await third.take('another')).toBe(false)
  silence()
  expect(await last).toBe(true)
})
