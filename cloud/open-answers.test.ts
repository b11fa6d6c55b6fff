/*
 * Runs small fastify servers with large answers, to see what `limitAndFinishAnswers` does at
 * shutdown and with clients that don't read.
 */
import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import fastify from 'fastify'
import { expect, test } from 'vitest'
import { limitAndFinishAnswers } from './open-answers.ts'

test('a server that is shutting down finishes the answer that it is sending, and refuses new connections', async () => {
  const server = fastify({ forceCloseConnections: true, return503OnClosing: false })
  limitAndFinishAnswers(server)
  // Too large for the socket's buffers, so the answer is still on its way when `close` is called;
  // the body is not read until new connections are refused.
  server.get('/', () => Buffer.alloc(20_000_000))
  const address = await server.listen({ port: 0 })
  const [reply] = (await once(get(address), 'response')) as [IncomingMessage]
  const ended = server.close()
  await expect.poll(() => fetch(address).catch(({ cause }) => cause.code)).toBe('ECONNREFUSED')
  expect(await buffer(reply)).toHaveLength(20_000_000)
  await ended
})

test('a client that reads gets all its answers; a client that only sends requests is cut off after one answer', async () => {
  const server = fastify()
  limitAndFinishAnswers(server)
  let worked = 0
  server.get('/', () => (worked++, Buffer.alloc(9_000_000)))
  await server.listen({ port: 0, host: '127.0.0.1' })
  const { port } = server.server.address() as AddressInfo
  const ask = (times: number) => {
    const socket = connect(port, '127.0.0.1').on('error', () => {})
    socket.write('GET / HTTP/1.1\r\nhost: x\r\n\r\n'.repeat(times))
    return socket
  }
  const reader = ask(3)
  let read = 0
  reader.on('data', ({ length }) => (read += length))
  // Three bodies make exactly 27,000,000 bytes, and the headers push the count above that.
  await expect.poll(() => read).toBeGreaterThan(27_000_000)
  // Has to go, or the count of connections below would not fall to 0.
  reader.destroy()
  const greedy = ask(1000).pause()
  const connections = () => new Promise((resolve) => server.server.getConnections((_, count) => resolve(count)))
  await expect.poll(() => worked).toBeGreaterThan(3)
  await expect.poll(connections).toBe(0)
  // Three answers for the reader and one for the greedy client. Its further requests wait behind
  // that first answer until there are too many, and then the connection is closed before their
  // handler runs.
  expect(worked).toBe(3 + 1)
  greedy.destroy()
  await server.close()
})
