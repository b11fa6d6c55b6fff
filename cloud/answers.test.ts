import { connect, type AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { testServer } from './testing.ts'

test('long requests that never end leave room for everything short, and for long ones once they have gone', async () => {
  const { server } = await testServer()
  const address = await server.listen({ port: 0, host: '127.0.0.1' })
  const { port } = server.server.address() as AddressInfo
  // Each socket announces 8 MB and sends a single byte, so four of them take the 32 MB that one
  // address may have arriving.
  const unfinished = Array.from({ length: 4 }, () => {
    const socket = connect(port, '127.0.0.1')
    socket.write(
      'POST /fn/ZSGC HTTP/1.1\r\nhost: x\r\ncontent-type: application/json\r\ncontent-length: 8388608\r\n\r\n{',
    )
    return socket
  })
  const ask = async (more: string) => {
    const body = JSON.stringify({ tbname: 'T_config', M_action: 'ChaXun', more })
    const headers = { 'content-type': 'application/json' }
    return (await fetch(`${address}/fn/ZSGC`, { method: 'POST', headers, body })).status
  }
  expect(await ask('')).toBe(200)
  let answered = 0
  // With 100,000 characters this is over the 64 KB limit and has to wait, while the short request
  // after it skips the queue.
  const long = ask('x'.repeat(100_000)).then((status) => (answered = status))
  expect(await ask('')).toBe(200)
  expect(answered).toBe(0)
  unfinished[0]!.destroy()
  expect(await long).toBe(413)
  for (const socket of unfinished) socket.destroy()
  await server.close()
})
