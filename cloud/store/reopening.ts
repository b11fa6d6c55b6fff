import { statfsSync } from 'node:fs'
import { PGlite } from '@electric-sql/pglite'
import { MB } from '#model/files.ts'
import { Refusal } from './types.ts'

/** With this exit status only a statement has failed, and the database goes on. Any other status is a crash. */
const FAILED_STATEMENT = 100
/** The library calls these functions for each statement, also when the database has crashed. */
const CALLS = ['_PostgresMainLoopOnce', '_PostgresSendReadyForQueryIfNecessary', '_pgl_pq_flush', 'stackRestore']

/** The embedded database has crashed, as it does on a full disk. Changes that were not stored yet are undone. */
class DatabaseCrash extends Refusal {
  constructor(override readonly cause: unknown) {
    super('服务器磁盘已满，请稍后再试', 507)
  }
}

/** Throws when the library calls a crashed database. Otherwise the library would call forever, and hang the process. */
export function failAfterCrash(module: Record<string, any>) {
  const runStatement = module._PostgresMainLoopOnce
  module._PostgresMainLoopOnce = () => {
    try {
      runStatement()
    } catch (error: any) {
      if (error?.status === FAILED_STATEMENT) throw error
      const fail = () => {
        throw new DatabaseCrash(error)
      }
      for (const call of CALLS) module[call] = fail
      fail()
    }
  }
}

/** Bytes that the database needs on the disk to start. */
const ROOM = 100 * MB

export function hasRoom(folder: string) {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize >= ROOM
}

type Listener = [channel: string, heard: (payload: string) => void]

/** An embedded database. After a crash the next query opens it again from its folder, without half-written work. */
export class ReopeningDatabase {
  #listeners = new Set<Listener>()

  private constructor(
    private make: () => Promise<PGlite>,
    private folder: string | undefined,
    private current: PGlite | undefined,
  ) {}

  static open = async (make: () => Promise<PGlite>, folder?: string) =>
    new ReopeningDatabase(make, folder, await make())

  /** Callers must wait until the previous query has ended. */
  async use<T>(work: (pglite: PGlite) => Promise<T>): Promise<T> {
    this.current ??= await this.#reopen()
    try {
      return await work(this.current)
    } catch (error) {
      if (error instanceof DatabaseCrash) {
        console.error(new Date().toISOString(), 'The database has given up', error.cause)
        this.current = undefined
      }
      throw error
    }
  }

  async #reopen() {
    if (!hasRoom(this.folder!)) throw new DatabaseCrash('no room to open it again')
    const pglite = await this.make()
    for (const [channel, heard] of this.#listeners) await pglite.listen(channel, heard)
    return pglite
  }

  async listen(...listener: Listener) {
    this.#listeners.add(listener)
    await this.use((pglite) => pglite.listen(...listener))
    return async () => {
      this.#listeners.delete(listener)
      await this.current?.unlisten(...listener)
    }
  }

  close = async () => this.current?.close()
}
