import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { syncFile } from './embedded.ts'
import { lockByPipe } from './socket-lock.ts'

const folder = mkdtempSync(join(tmpdir(), 'windows-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('on Windows a named pipe locks the folder for one process', async () => {
  const release = await lockByPipe(join(folder, 'database'))
  expect(await lockByPipe(join(folder, 'Database'))).toBeUndefined()
  expect(await lockByPipe(join(folder, 'other')).then((other) => other?.())).toBeUndefined()
  release!()
  await expect.poll(() => lockByPipe(join(folder, 'database')).then((again) => again?.() ?? Boolean(again))).toBe(true)
})

test('on Windows files are opened for writing to be flushed, and folders not at all', () => {
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }))
  writeFileSync(join(folder, 'record'), 'x')
  for (const path of [folder, join(folder, 'record')]) expect(() => syncFile(path)).not.toThrow()
  vi.unstubAllGlobals()
})
