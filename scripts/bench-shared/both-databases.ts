/** Runs a benchmark with the trial company, first on the embedded database, then on the server in DATABASE_URL. */
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { ACCOUNTS, openSession } from '#cloud/account/session.ts'
import { createServer } from '#cloud/server.ts'
import { readSettings, type Settings } from '#cloud/settings.ts'
import { prepare } from '#cloud/start/index.ts'
import { insert, openDatabase, type Database } from '#cloud/store/index.ts'
import { temporaryDatabase } from '#cloud/store/temporary.ts'

export interface Bench {
  name: string
  isEmbedded: boolean
  db: Database
  settings: Settings
  /** Returns the token of a new user, who may store more than the trial account. */
  signIn: (uid: string) => Promise<string>
  /**
   * Starts a server and returns its port. `change` can add routes. With `watched` in place of `db`, a benchmark can
   * record the server's queries.
   */
  listen: (change?: (server: FastifyInstance) => void, watched?: Database) => Promise<number>
}

export async function onBothDatabases(measure: (bench: Bench) => Promise<void>) {
  for (const url of new Set([undefined, process.env.DATABASE_URL])) {
    const folder = mkdtempSync(join(tmpdir(), 'bench-'))
    const settings = readSettings({ DATA_DIR: folder })
    const temporary = url ? await temporaryDatabase(url) : undefined
    const db = await openDatabase(temporary ?? { dataDir: join(folder, 'database') })
    await prepare(db, settings)
    let server: FastifyInstance | undefined
    const listen: Bench['listen'] = async (change, watched = db) => {
      server = await createServer(watched, settings)
      change?.(server)
      await server.listen({ port: 0, host: '127.0.0.1' })
      return (server.server.address() as AddressInfo).port
    }
    const signIn = async (uid: string) => {
      await insert(db, ACCOUNTS, [{ _id: uid, uid, token: [] }])
      return (await openSession(db, uid)).token
    }
    const name = (url ? 'server' : 'embedded').padEnd(9)
    await measure({ name, isEmbedded: !url, db, settings, signIn, listen })
    await server?.close()
    await db.close()
    await temporary?.drop()
    rmSync(folder, { recursive: true })
  }
}
