/*
 * Checks that the embedded database survives a full disk and an incomplete copy of its folder. The
 * tests replace functions of `fs` to imitate the full disk, and put them back before the real disk
 * is needed again. They share one temporary folder and the name `database` in it, so it is emptied
 * after each test.
 */
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { count, ensureCollections, insert, openDatabase } from './index.ts'

const folder = fs.mkdtempSync(join(tmpdir(), 'full-'))
afterEach(() => fs.readdirSync(folder).forEach((name) => fs.rmSync(join(folder, name), { recursive: true })))
afterAll(() => fs.rmdirSync(folder))

test('after a write on a full disk the database opens again, with all that was stored before', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const db = await openDatabase({ dataDir: join(folder, 'database') })
  await ensureCollections(db, ['T_x'])
  const heard: string[] = []
  await db.listen('news', (text) => heard.push(text))
  await insert(db, 'T_x', [{ a: 1 }])
  const full = vi.spyOn(fs, 'writeSync').mockImplementation(() => {
    throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })
  })
  const lost = db.transaction(async (tx) => {
    await insert(tx, 'T_x', [{ a: 2 }])
    await insert(tx, 'T_x', [{ a: 3 }])
  })
  await expect(lost).rejects.toMatchObject({ status: 507 })
  full.mockRestore()
  // This first query after the crash opens the database again. The count is 1 because the records
  // 2 and 3 were in the lost transaction.
  expect(await count(db, 'T_x', {})).toBe(1)
  await insert(db, 'T_x', [{ a: 4 }])
  // Nobody calls `listen` again: the text arrives only if reopening has registered the old
  // listener.
  await db.notify('news', 'again')
  await expect.poll(() => heard).toEqual(['again'])
  await db.close()
})

test('a copied database opens even if its empty folders were not copied', async () => {
  const dataDir = join(folder, 'database')
  const db = await openDatabase({ dataDir })
  await ensureCollections(db, ['T_x'])
  await insert(db, 'T_x', [{ a: 1 }])
  await db.close()
  const empty = (fs.readdirSync(dataDir, { recursive: true }) as string[])
    .map((name) => join(dataDir, name))
    .filter((path) => fs.statSync(path).isDirectory() && !fs.readdirSync(path).length)
  // Without enough empty folders to remove, the test would prove nothing.
  expect(empty.length).toBeGreaterThan(9)
  empty.forEach((path) => fs.rmdirSync(path))
  const copy = await openDatabase({ dataDir })
  await ensureCollections(copy, ['T_x'])
  expect(await count(copy, 'T_x', {})).toBe(1)
  await copy.close()
})

test('a database that cannot open because the disk is full says so', async () => {
  const full = vi.spyOn(fs, 'statfsSync').mockReturnValue({ bavail: 1, bsize: 4096 } as any)
  // `reopening.ts` imports `statfsSync` by name, and such an import sees the replacement only
  // after this call. One block of 4096 bytes is far below the 100 MB that `hasRoom` asks for.
  syncBuiltinESMExports()
  fs.writeFileSync(join(folder, 'database'), 'a file, and no folder')
  await expect(openDatabase({ dataDir: join(folder, 'database') })).rejects.toThrow('The disk is full')
  full.mockRestore()
  syncBuiltinESMExports()
})
