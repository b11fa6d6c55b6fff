/*
 * Closes a server in the middle of a large answer and checks that this answer still arrives whole
 * while new connections are refused.
 */
import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { buffer } from 'node:stream/consumers'
import fastify from 'fastify'
import { expect, test } from 'vitest'
import { answerToTheEnd } from './ending.ts'

test('an answer that is on its way when the server ends arrives whole, and nobody new is let in', async () => {
  const server = fastify({ forceCloseConnections: true, return503OnClosing: false })
  answerToTheEnd(server)
  server.get('/', () => Buffer.alloc(20_000_000))
  const address = await server.listen({ port: 0 })
  // The response event comes with the headers. The body stays unread until later, so the answer is
  // still under way when the server closes.
  const [reply] = (await once(get(address), 'response')) as [IncomingMessage]
  const ended = server.close()
  await expect.poll(() => fetch(address).catch(({ cause }) => cause.code)).toBe('ECONNREFUSED')
  expect(await buffer(reply)).toHaveLength(20_000_000)
  await ended
})
