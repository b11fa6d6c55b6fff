import { createServer } from 'node:net'
import type { Settings } from './settings.ts'

/** The server checks that its port is free before it makes a database, which takes a while. */
export async function refuseTakenPort({ port, host }: Pick<Settings, 'port' | 'host'>) {
  const probe = createServer()
  const isFree = new Promise<void>((resolve, reject) => {
    probe.once('error', reject).listen({ port, host }, () => probe.close(() => resolve()))
  })
  await isFree.catch((error) => {
    if (error.code !== 'EADDRINUSE') throw error
    throw new Error(`Port ${port} is taken, perhaps by a server that runs already. Set PORT to another one.`)
  })
}
