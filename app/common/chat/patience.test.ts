/*
 * Runs `insist` on a fake clock: an upload that fails once with status 0 must still succeed, and
 * endless failures must end in rejection.
 */
import { expect, test, vi } from 'vitest'
import { CloudError } from '#app/kit/cloud.ts'
import { insist } from './patience.ts'

vi.mock('#app/kit/phone.ts', () => ({ networkType: () => 'wifi' }))

test('a recording that got lost after a long way is sent again; one that never arrives has an end', async () => {
  vi.useFakeTimers()
  const lostAfter = (seconds: number) => () =>
    new Promise<string>((_, reject) => setTimeout(() => reject(new CloudError('', 0)), seconds * 1000))
  const upload = vi.fn(async () => '/files/a.mp3').mockImplementationOnce(lostAfter(20))
  const sent = insist(upload)
  // The first try fails at 20 s, which leaves 2 s for the pause and the second try.
  await vi.advanceTimersByTimeAsync(22_000)
  expect(await sent).toBe('/files/a.mp3')
  // Attached before the clock moves, or the rejection would come unhandled.
  const never = expect(insist(lostAfter(1))).rejects.toMatchObject({ status: 0 })
  await vi.advanceTimersByTimeAsync(60_000)
  await never
  vi.useRealTimers()
})
