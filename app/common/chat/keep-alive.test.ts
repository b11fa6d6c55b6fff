import { expect, test, vi } from 'vitest'
import { da } from '#app/common/data/da.ts'
import { checkSock } from './keep-alive.ts'
import { linkGoEasy, ping } from './socket.ts'

vi.mock('./socket.ts', () => ({ linkGoEasy: vi.fn(), ping: vi.fn(async () => true) }))

test.each([
  ['android', true, 4],
  // socket.ts opens a new connection in place of a lost one
  ['android', false, 1],
  // on iOS and in browsers socket.ts repeats the check
  ['ios', true, 1],
  ['HTML', true, 1],
])(
  'on %s, connected (%s), keep-alive.ts checks the connection %i times in 75 seconds',
  async (platform, connected, times) => {
    vi.useFakeTimers()
    vi.clearAllMocks()
    Object.assign(da, { auto: false, sysInfo: { platform } })
    da.sock.connected = connected
    await checkSock()
    await vi.advanceTimersByTimeAsync(75_000)
    expect(ping).toHaveBeenCalledTimes(times)
    expect(linkGoEasy).toHaveBeenCalledTimes(times)
    vi.clearAllTimers()
  },
)
