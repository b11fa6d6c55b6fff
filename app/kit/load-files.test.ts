import { expect, test, vi } from 'vitest'
import { loadFiles } from './load-files.ts'

const fetchWhole = vi.hoisted(() => vi.fn())
vi.mock('./fetch-whole.ts', () => ({ fetchWhole }))
vi.stubGlobal('document', { querySelectorAll: () => [] })
vi.stubGlobal('location', { href: 'https://office.example/' })

test('a script is used only when all that it needs is there, and one that failed is asked for again', async () => {
  vi.useFakeTimers()
  const use = vi.fn(async () => 'page')
  fetchWhole.mockRejectedValue(Object.assign(new Error(), { status: 0 }))
  const failed = expect(loadFiles(use, ['page.js', 'part.js'])).rejects.toMatchObject({ status: 0 })
  await vi.runAllTimersAsync()
  await failed
  expect(use).not.toHaveBeenCalled()
  fetchWhole.mockReset().mockResolvedValue(undefined)
  expect(await loadFiles(use, ['page.js', 'part.js'])).toBe('page')
  await loadFiles(use, ['page.js'])
  expect(fetchWhole).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
