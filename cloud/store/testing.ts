import type { Collection } from './collections.ts'
import type { Database } from './types.ts'

/**
 * A fresh, empty database with these collections, closed and thrown away when the test file ends: embedded, or on
 * the PostgreSQL server that DATABASE_URL names.
 */
export async function testDatabase(_collections: Collection[] = []): Promise<Database> {
  throw new Error('being written')
}
