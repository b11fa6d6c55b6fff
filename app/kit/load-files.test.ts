/*
 * Runs `loadFiles` against a mocked `fetchWhole` and a stubbed page that names no files, so each
 * address must be fetched.
 */
import { expect, test, vi } from 'vitest'
import { loadFiles } from './load-files.ts'

const fetchWhole = vi.hoisted(() => vi.fn())
vi.mock('./fetch-whole.ts', () => ({ fetchWhole }))
vi.stubGlobal('document', { querySelectorAll: () => [] })
vi.stubGlobal('location', { href: 'https://office.example/' })

test('a page is imported only when all its files are there, and a file that failed is fetched again', async () => {
  vi.useFakeTimers()
  const runImport = vi.fn(async () => 'page')
  fetchWhole.mockRejectedValue(Object.assign(new Error(), { status: 0 }))
  // The expectation is attached before the timers run, so the rejection is handled when it comes.
  const failed = expect(loadFiles(runImport, ['page.js', 'part.js'])).rejects.toMatchObject({ status: 0 })
  await vi.runAllTimersAsync()
  await failed
  expect(runImport).not.toHaveBeenCalled()
  fetchWhole.mockReset().mockResolvedValue(undefined)
  expect(await loadFiles(runImport, ['page.js', 'part.js'])).toBe('page')
  await loadFiles(runImport, ['page.js'])
  // One call each for `page.js` and `part.js`: the last `loadFiles` reuses the stored promise.
  expect(fetchWhole).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
