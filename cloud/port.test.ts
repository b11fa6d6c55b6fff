/*
 * Takes a port that the system has picked, expects the refusal, then frees it and expects none.
 */
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { refuseTakenPort } from './port.ts'

test('the server tells the operator that its port is taken', async () => {
  const host = '127.0.0.1'
  const other = createServer().listen(0, host)
  await once(other, 'listening')
  const { port } = other.address() as AddressInfo
  await expect(refuseTakenPort({ port, host })).rejects.toThrow(`Port ${port} is taken, perhaps by a server`)
  other.close()
  // The port is free only after `close` has been emitted.
  await once(other, 'close')
  await refuseTakenPort({ port, host })
})
