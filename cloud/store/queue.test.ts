/*
 * Runs three users' queries through one queue on fake timers and checks the order in which they
 * are served.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onBehalfOf, queue } from './queue.ts'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => void vi.useRealTimers())

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

test('after a long query, the next query of the same user waits for those of others, but not for ever', async () => {
  const [inQueue, served]: [ReturnType<typeof queue>, string[]] = [queue(), []]
  const ask = (query: string, ms = 0) =>
    onBehalfOf({ who: query[0]!, longestQuery: 0 }, () => inQueue(() => pause(ms).then(() => void served.push(query))))
  const work = async () => {
    const long = ask('a1', 110)
    const other = ask('b1').then(() => ask('b2'))
    await long
    await Promise.all([ask('a2'), other])
    expect(served).toEqual(['a1', 'b1', 'b2', 'a2'])

    // The 110 ms make user a give way for at most 1100 ms. User c leaves no 12 quiet ms, so only
    // that limit lets `a4` through.
    await ask('a3', 110)
    const last = ask('a4')
    // user c asks without a pause
    while (!served.includes('a4')) await ask('c', 1)
    await last
  }
  // `work` waits on fake timers, so the clock must advance beside it.
  await Promise.all([work(), vi.advanceTimersByTimeAsync(5000)])
})
