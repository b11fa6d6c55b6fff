/*
 * Closes a share visit while the first load of the user's data fails, and checks that
 * `endShareVisit` still sets `da.appOk` once a later attempt succeeds.
 */
import { expect, test, vi } from 'vitest'
import { noteServerLost } from '#app/kit/cloud.ts'
import { da } from '#app/common/data/da.ts'
import { enterShare, endShareVisit } from './share.ts'

const getNeedInfo = vi.hoisted(() => vi.fn())
vi.mock('./startup.ts', () => ({ getNeedInfo }))
vi.mock('#app/kit/pages.ts', () => ({}))
vi.mock('#app/common/request/request.ts', () => ({}))

test('if the network is down when a user closes a shared page, the app loads his company as soon as the network is back', async () => {
  vi.useFakeTimers()
  const serverIsBack = async () => new Response()
  vi.stubGlobal('fetch', serverIsBack)
  // The first load marks the server as lost and fails, and later ones succeed, so `da.appOk`
  // depends on the repetition.
  getNeedInfo.mockResolvedValue(true).mockImplementationOnce(async () => {
    noteServerLost()
    throw new Error('no network')
  })
  enterShare('link')
  endShareVisit()
  await vi.advanceTimersByTimeAsync(1000)
  expect(da.appOk).toBe(true)
  vi.useRealTimers()
})
