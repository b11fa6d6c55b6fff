import { statfsSync } from 'node:fs'
import { PGlite } from '@electric-sql/pglite'
import { MB } from '#model/files.ts'
import { Refusal } from './types.ts'

/** After this exit status the database goes on: only a statement has failed. All others are crashes. */
const FAILED_STATEMENT = 100
/** What the library calls for each statement, also when the database has crashed. */
const CALLS = ['_PostgresMainLoopOnce', '_PostgresSendReadyForQueryIfNecessary', '_pgl_pq_flush', 'stackRestore']

/** The embedded database has crashed, as it does on a full disk. What it was about to write is undone. */
class Broken extends Refusal {
  constructor(override readonly cause: unknown) {
    super('服务器磁盘已满，请稍后再试', 507)
  }
}

/** The library would call a crashed database again and again, and the process would hang: such calls fail. */
export function failAfterCrash(module: Record<string, any>) {
  const goOn = module._PostgresMainLoopOnce
  module._PostgresMainLoopOnce = () => {
    try {
      goOn()
    } catch (error: any) {
      if (error?.status === FAILED_STATEMENT) throw error
      const fail = () => {
        throw new Broken(error)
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

  /** To be called for one query after the other. */
  async use<T>(work: (pglite: PGlite) => Promise<T>): Promise<T> {
    this.current ??= await this.#again()
    try {
      return await work(this.current)
    } catch (error) {
      if (error instanceof Broken) {
        console.error(new Date().toISOString(), 'The database has given up', error.cause)
        this.current = undefined
      }
      throw error
    }
  }

  async #again() {
    if (!hasRoom(this.folder!)) throw new Broken('no room to open it again')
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
