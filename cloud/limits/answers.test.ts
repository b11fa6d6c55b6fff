/*
 * Opens raw sockets that announce long bodies and never finish them, and watches through ordinary
 * requests whether the server still takes a long one. Announced bytes must not hold others up;
 * received ones do, until their sockets close.
 */
import { connect, type AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { testServer } from '#cloud/testing.ts'

const MB = 1024 * 1024

test('of long requests that never end only what has come keeps others waiting', async () => {
  const { server } = await testServer()
  const address = await server.listen({ port: 0, host: '127.0.0.1' })
  const { port } = server.server.address() as AddressInfo
  const unfinished = (bytes: number) => {
    const socket = connect(port, '127.0.0.1').on('error', () => {})
    socket.write('POST /fn/ZSGC HTTP/1.1\r\nhost: x\r\ncontent-type: application/json\r\n')
    // Announces 8 MB but sends only `bytes` of it, so the server goes on waiting for the rest.
    socket.write(`content-length: ${8 * MB}\r\n\r\n${'['.repeat(bytes)}`)
    return socket
  }
  const ask = async (more: string) => {
    const body = JSON.stringify({ tbname: 'T_config', M_action: 'ChaXun', more })
    const headers = { 'content-type': 'application/json' }
    return (await fetch(`${address}/fn/ZSGC`, { method: 'POST', headers, body })).status
  }
  const long = 'x'.repeat(100_000)
  const silent = Array.from({ length: 80 }, () => unfinished(1))
  // it is a question, and too long for one
  expect(await ask(long)).toBe(413)
  // About 35 MB are sent here, while the 80 silent requests announce 640 MB and send 80 bytes.
  const full = Array.from({ length: 5 }, () => unfinished(7 * MB))
  const isHeldUp = () =>
    Promise.race([ask(long).then(() => false), new Promise((resolve) => setTimeout(resolve, 500, true))])
  await expect.poll(isHeldUp, { timeout: 30_000 }).toBe(true)
  expect(await ask('')).toBe(200)
  for (const socket of full) socket.destroy()
  expect(await ask(long)).toBe(413)
  for (const socket of silent) socket.destroy()
  await server.close()
})
