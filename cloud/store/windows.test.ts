import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { syncFile } from './embedded.ts'
import { lockByPipe } from './socket-lock.ts'

const folder = mkdtempSync(join(tmpdir(), 'windows-'))
afterAll(() => rmSync(folder, { recursive: true }))

async function isFree(name: string) {
  const release = await lockByPipe(join(folder, name))
  release?.()
  return Boolean(release)
}

test('on Windows a named pipe locks the folder for one process', async () => {
  const release = await lockByPipe(join(folder, 'database'))
  expect(await isFree('Database')).toBe(false)
  expect(await isFree('other')).toBe(true)
  release!()
  await expect.poll(() => isFree('database')).toBe(true)
})

test('on Windows the server flushes files to the disk, and leaves out folders, which cannot be flushed there', () => {
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }))
  writeFileSync(join(folder, 'record'), 'x')
  for (const path of [folder, join(folder, 'record')]) expect(() => syncFile(path)).not.toThrow()
  vi.unstubAllGlobals()
})
