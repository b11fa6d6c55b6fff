/*
 * Checks, against a temporary data folder and without root's rights, that `requireWritableFolder`
 * accepts writable folders and otherwise throws an error with the folder's path.
 */
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { monthFolder } from './files/store-file.ts'
import { requireWritableFolder } from './data-folder.ts'

const isRoot = process.getuid?.() === 0
const NOBODY = 65534
let dataDir: string

beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), 'closed-'))
  mkdirSync(join(dataDir, 'files', monthFolder()), { recursive: true })
  // `mkdtempSync` gives access to the owner alone and the umask narrows `mkdirSync`, so without
  // this `NOBODY` could not write in folders made by root.
  for (const folder of ['', 'files', `files/${monthFolder()}`]) chmodSync(join(dataDir, folder), 0o777)
  // root may write everywhere
  if (isRoot) process.seteuid!(NOBODY)
})
afterEach(() => {
  if (isRoot) process.seteuid!(0)
  rmSync(dataDir, { recursive: true, force: true })
})

test('a server whose files were restored by root does not start, and says which folder it may not write in', () => {
  requireWritableFolder({ dataDir })
  expect(readdirSync(dataDir)).toEqual(['files'])
  const folder = join(dataDir, 'files', monthFolder())
  // Root made this folder, so `NOBODY` may not change its mode.
  if (isRoot) process.seteuid!(0)
  chmodSync(folder, 0o555)
  if (isRoot) process.seteuid!(NOBODY)
  expect(() => requireWritableFolder({ dataDir })).toThrow(`may not write in ${folder}. Make`)
  // `office` does not exist and cannot be created in a read-only parent; the error names `office`,
  // not the parent.
  expect(() => requireWritableFolder({ dataDir: join(folder, 'office') })).toThrow(
    `may not write in ${folder}/office. Make`,
  )
})
