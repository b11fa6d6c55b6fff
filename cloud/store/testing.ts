import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { PGlite } from '@electric-sql/pglite'
import { afterAll } from 'vitest'
import { ensureCollections, type Collection } from './collections.ts'
import { openDatabase } from './database.ts'
import { temporaryDatabase } from './temporary.ts'
import type { Database } from './types.ts'

const closings: (() => unknown)[] = []

export const atEnd = (close: () => unknown) => void closings.push(close)

afterAll(async () => {
  for (const close of closings.reverse()) await close()
})

/** An empty database for one test file: an embedded one, or on the PostgreSQL server that DATABASE_URL names. */
export async function testDatabase(collections: Collection[] = []): Promise<Database> {
  const server = process.env.DATABASE_URL
  const { url, drop } = server ? await temporaryDatabase(server) : {}
  const db = await openDatabase(url ? { url } : { image: await emptyImage() })
  atEnd(async () => {
    await db.close()
    await drop?.()
  })
  await ensureCollections(db, collections)
  return db
}

/** All tests copy one empty database: that takes a fifth of the time of making one. */
async function emptyImage(): Promise<Blob> {
  const { version } = JSON.parse(readFileSync('node_modules/@electric-sql/pglite/package.json', 'utf8'))
  const folder = 'node_modules/.cache'
  const file = `${folder}/database-${version}.tar`
  if (!existsSync(file)) {
    const database = await PGlite.create()
    const image = await database.dumpDataDir('none')
    await database.close()
    mkdirSync(folder, { recursive: true })
    writeFileSync(`${file}.${process.pid}`, Buffer.from(await image.arrayBuffer()))
    renameSync(`${file}.${process.pid}`, file)
  }
  return new Blob([readFileSync(file)])
}
