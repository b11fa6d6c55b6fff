/*
 * Checks how repeated errors are held back, and that a failing request reaches the log.
 * `console.error` is replaced by a collector, and a fixed `performance.now` lets a minute pass at
 * once. The logger remembers errors for as long as its module is loaded, so the tests depend on
 * errors of different kinds: a lost database, or different places in the code.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { logError } from './log.ts'
import { testServer } from './testing.ts'

let logLines: string[] = []
beforeEach(() => {
  logLines = []
  vi.spyOn(console, 'error').mockImplementation((...words) => void logLines.push(words.join(' ')))
})
afterEach(() => void vi.restoreAllMocks())

test('while the database is lost, the log gets one line a minute, however many requests fail', () => {
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  const lost = Object.assign(new Error('connect ECONNREFUSED 127.0.0.1:5432'), { code: 'ECONNREFUSED' })
  for (let request = 0; request < 25; request++) logError('POST /fn/ZSGC', lost)
  expect(logLines).toEqual([
    expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:.]+Z The database .*ECONNREFUSED.* failed: 1$/),
  ])
  // Exactly one minute is enough for the next line. It counts the 24 failures that were left out
  // and this one.
  clock.mockReturnValue(60_000)
  logError('POST /fn/ZSGC', lost)
  expect(logLines[1]).toMatch(/failed: 25$/)
})

test('an error that repeats is logged once a minute, whatever its message; an error from another line of code is logged immediately', () => {
  const clock = vi.spyOn(performance, 'now')
  for (const minute of [0, 1]) {
    clock.mockReturnValue(minute * 60_000)
    // All these errors arise at the same place in the code, in both minutes, so their differing
    // messages don't make them new.
    for (let request = 0; request < 25; request++)
      logError('POST /fn/ZSGC', new Error(`a mistake ${request} ${'x'.repeat(9000)}`))
    if (!minute) logError('POST /fn/ZSGC', new Error('another'))
  }
  expect(logLines).toEqual([
    expect.stringMatching(/Z POST \/fn\/ZSGC Error: a mistake 0/),
    expect.stringMatching('another'),
    expect.stringMatching(/ZSGC \(25 times\) Error: a mistake/),
  ])
  // 4000 characters of the error, plus the time and the request's name.
  expect(logLines[0]!.length).toBeLessThan(4100)
})

test('the server logs an unexpected error that makes a request fail', async () => {
  const { db, server } = await testServer()
  const address = await server.listen({ port: 0, host: '127.0.0.1' })
  // Fails queries only once the server is listening, so the error arises while it handles the
  // request.
  vi.spyOn(db, 'query').mockRejectedValue(new Error('a mistake'))
  const headers = { 'content-type': 'application/json', authorization: 'Bearer somebody.token' }
  const { status } = await fetch(`${address}/fn/ZSGC`, { method: 'POST', headers, body: '{}' })
  expect(status).toBe(500)
  expect(logLines).toEqual([expect.stringMatching(/POST \/fn\/ZSGC Error: a mistake/)])
  await server.close()
})
