import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import { createServer } from '#cloud/server.ts'
import { readSettings, type Settings } from '#cloud/settings.ts'
import { find, sql, type Database } from '#cloud/store/index.ts'
import { failOpening } from '#cloud/store/file-owner.ts'
import { temporaryDatabase } from '#cloud/store/temporary.ts'
import { atEnd } from '#cloud/store/testing.ts'
import { moveBooks, openBooks } from './books.ts'
import { prepare } from './index.ts'

const DATA_DIR = mkdtempSync(join(tmpdir(), 'books-'))
afterAll(() => rmSync(DATA_DIR, { recursive: true, force: true }))

async function openOffice(settings: Settings) {
  const warnings: string[] = []
  const db = await openBooks(settings, (text) => warnings.push(text))
  await prepare(db, settings)
  const server = await createServer(db, settings)
  await server.listen({ port: 0, host: '127.0.0.1' })
  const address = `http://127.0.0.1:${(server.server.address() as AddressInfo).port}`
  const ask = async (name: string, body: object, headers: Record<string, string> = {}): Promise<Doc> =>
    (
      await fetch(`${address}/fn/${name}`, {
        method: 'POST',
        headers: { 'content-type': 'application/json', ...headers },
        body: JSON.stringify(body),
      })
    ).json()
  return { db, address, ask, warnings, close: () => server.close().then(db.close) }
}

/** All records except the shared documents: the server writes those anew whenever it starts. */
async function everything(db: Database) {
  const rewritten = ['T_config', 'TableRemark', 'T_native']
  const names = [...db.collections.keys()].filter((name) => !rewritten.includes(name))
  const records = await Promise.all(names.map(async (name) => [name, await find(db, name, {})] as const))
  return Object.fromEntries([...records, ['space', await db.query(sql`select * from file_space order by uid`)]])
}

test('an operator can’t move or open books that belong to another user of the machine: he reads why, and leaves no file that the owner can’t open', async () => {
  const [folder, databaseUrl] = [mkdtempSync(join(tmpdir(), 'foreign-')), 'postgres://127.0.0.1:1/none']
  atEnd(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, 'database'))
  writeFileSync(join(folder, 'database/PG_VERSION'), '')
  vi.spyOn(process, 'getuid').mockReturnValue(4711)
  const settings = readSettings({ DATA_DIR: folder, DATABASE_URL: databaseUrl })
  await expect(moveBooks(settings, () => {})).rejects.toThrow('belong to another user')
  expect([readdirSync(folder), readdirSync(join(folder, 'database'))]).toEqual([['database'], ['PG_VERSION']])
  // the operator has restored a backup as root, so the files belong to root
  await expect(openBooks({ ...settings, databaseUrl: '' })).rejects.toThrow(
    `${folder}/database belongs to another user`,
  )
  // if only the outer folder belongs to root, as in a container, the operator reads why the books could not be opened
  const inUse = new Error('in use')
  expect(() => failOpening(join(folder, 'own'), inUse)).toThrow(inUse)
  vi.restoreAllMocks()
})

test.runIf(process.env.DATABASE_URL)('an office moves from the folder to a server, with all that it has', async () => {
  const office = await temporaryDatabase(process.env.DATABASE_URL!)
  atEnd(office.drop)
  const [embedded, served] = [readSettings({ DATA_DIR }), readSettings({ DATA_DIR, DATABASE_URL: office.url })]
  await expect(moveBooks(served, () => {})).rejects.toThrow('no books')

  const embeddedOffice = await openOffice(embedded)
  await promisify(execFile)(process.execPath, ['scripts/demo.js'], {
    env: { ...process.env, SERVER: embeddedOffice.address },
  })
  const { username, password } = embedded.administrator
  const { token } = await embeddedOffice.ask('user-center', { action: 'login', params: { username, password } })
  const me = { authorization: `Bearer ${token}` }
  const goods = { tbname: 'T_Product', M_action: 'ChaXun', matchObj: { gid: embedded.demoGroupId } }
  const { data: shown } = await embeddedOffice.ask('ZSGC', goods, me)
  const dataIds = [shown.data[0]._id]
  const contentObj = { tbname: goods.tbname, dataIds, gid: embedded.demoGroupId }
  const { data: share } = await embeddedOffice.ask('ZSGC', { tbname: 'T_share', M_action: 'TianJia', contentObj }, me)
  const link = { 'x-share': share.id }
  const { data: seen } = await embeddedOffice.ask('ZSGC', goods, link)
  expect(seen.data).toMatchObject([{ _id: dataIds[0] }])
  const books = await everything(embeddedOffice.db)
  await embeddedOffice.close()

  // before the move the operator has once started the office on the empty database, without signing in
  const empty = await openOffice(served)
  expect(empty.warnings).toEqual([expect.stringContaining('npm run move')])
  await empty.close()
  const report: string[] = []
  await moveBooks(served, (text) => report.push(text))
  expect(report).toContain(`T_Product: ${shown.data.length}`)

  const servedOffice = await openOffice(served)
  expect(servedOffice.warnings).toEqual([])
  expect(await everything(servedOffice.db)).toEqual(books)
  // A user without the right to edit can correct his new record if the answer to his save got lost. After the move he
  // can't, because the server no longer knows whether a colleague has changed the record.
  const movedKeys = sql`select from form_keys where xmin not in (select xmin from migrations)`
  expect(await servedOffice.db.query(movedKeys)).toEqual([])
  expect(await servedOffice.ask('user-center', { action: 'checkToken' }, me)).toMatchObject({ code: 0 })
  expect((await servedOffice.ask('ZSGC', goods, me)).data).toEqual(shown)
  expect((await servedOffice.ask('ZSGC', goods, link)).data).toEqual(seen)
  const picture = shown.data.map(({ images }: Doc) => images).find(Boolean)
  expect((await fetch(servedOffice.address + picture)).headers.get('content-type')).toBe('image/png')
  await servedOffice.close()

  // an operator who opens the folder again by mistake, months later, would work with old books
  await expect(moveBooks(served, () => {})).rejects.toThrow('have moved')
  await expect(openBooks(embedded)).rejects.toThrow('have moved')
  // on a new machine the operator has put the data folder back, and not yet the database
  const emptyDatabase = await temporaryDatabase(process.env.DATABASE_URL!)
  atEnd(emptyDatabase.drop)
  const unfilled = await openOffice({ ...served, databaseUrl: emptyDatabase.url })
  expect(unfilled.warnings).toEqual([expect.stringContaining('put back what pg_dump has kept')])
  await unfilled.close()
  rmSync(join(DATA_DIR, 'database.moved'))
  await expect(moveBooks(served, () => {})).rejects.toThrow('holds books: name an empty one. If an earlier move')
  expect(existsSync(join(DATA_DIR, 'database'))).toBe(true)
})
