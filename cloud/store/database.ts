import type { Database } from './types.ts'

export interface Where {
  /** A PostgreSQL server; any number of processes may share it. */
  url?: string
  /** Without a server: the folder of the embedded database, for one process. Without either it lives in memory. */
  dataDir?: string
}

export async function openDatabase(_where: Where = {}): Promise<Database> {
  throw new Error('being written')
}
