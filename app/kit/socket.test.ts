/*
 * Connects to a local server that accepts the connection but never answers the handshake, then
 * moves the clock past the time limit of `connect`.
 */
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { connect } from './socket.ts'

test('a connection that the server never answers is reported as lost', async () => {
  const silent = createServer(() => {}).listen(0, '127.0.0.1')
  await once(silent, 'listening')
  vi.stubGlobal('WebSocket', WebSocket)
  vi.stubGlobal('location', { href: `http://127.0.0.1:${(silent.address() as AddressInfo).port}/` })
  // Only `setTimeout` is faked: the network and the `setImmediate` below must go on running.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const reports = { open: vi.fn(), error: vi.fn(), close: vi.fn(), message: vi.fn() }
  connect('/socket', 'me', reports)
  await once(silent, 'connection')
  vi.advanceTimersByTime(20_000)
  // `ws` reports the error and the close only after `close()` has returned.
  await new Promise(setImmediate)
  expect(reports.error).toHaveBeenCalledTimes(1)
  expect(reports.close).toHaveBeenCalledTimes(1)
  silent.close()
})
