import { expect, test, vi } from 'vitest'

/** As another window loads it. */
const open = async () => {
  vi.resetModules()
  return import('./held.ts')
}

test('of the windows that want something at once one has it, until it lets go', async () => {
  const [one, other, third] = [await open(), await open(), await open()]
  const got = await Promise.all([one.take('draft'), other.take('draft')])
  expect(got.filter(Boolean)).toHaveLength(1)
  expect(await third.take('draft')).toBe(false)
  const [holder] = [one, other].filter((_, at) => got[at])
  holder!.hold('draft')()
  expect(await third.take('draft')).toBe(true)
})
