/*
 * Runs `keepVersions` on real temporary folders, with builds that share one data folder, and
 * checks which files remain there. The other tests break that folder and expect a logged error
 * instead of a crash.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { keepVersions } from './app-versions.ts'

const folder = mkdtempSync(join(tmpdir(), 'versions-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('files of an earlier build are deleted only when no server has used them for a month', () => {
  // Each file contains its own name, so equal names have equal sizes and `vue-1.js` of the second
  // build is not copied again.
  const build = (...names: string[]) => {
    const built = mkdtempSync(join(folder, 'built-'))
    mkdirSync(built, { recursive: true })
    for (const name of names) writeFileSync(join(built, name), name)
    return keepVersions(built, folder)
  }
  const kept = build('app-1.js', 'vue-1.js')
  build('app-2.js', 'vue-1.js')
  expect(readdirSync(kept)).toEqual(['app-1.js', 'app-2.js', 'vue-1.js'])
  const longAgo = Date.now() / 1000 - 31 * 24 * 3600
  for (const name of readdirSync(kept)) utimesSync(join(kept, name), longAgo, longAgo)
  // This build marks its own two files as used today. `app-1.js` keeps its age of 31 days, over
  // the limit of 30, and goes.
  build('app-2.js', 'vue-1.js')
  expect(readdirSync(kept)).toEqual(['app-2.js', 'vue-1.js'])
  // a power cut has left the file empty
  writeFileSync(join(kept, 'app-2.js'), '')
  build('app-2.js')
  expect(readFileSync(join(kept, 'app-2.js'), 'utf8')).toBe('app-2.js')
})

test('a server goes on running if the folder with earlier builds has disappeared', () => {
  // The clock must be replaced before `keepVersions` starts its daily timer, or advancing it would
  // not run the timer.
  vi.useFakeTimers()
  const errorLog = vi.spyOn(console, 'error').mockImplementation(() => {})
  const [built, data] = [mkdtempSync(join(folder, 'built-')), mkdtempSync(join(folder, 'data-'))]
  writeFileSync(join(built, 'app.js'), 'app')
  keepVersions(built, data)
  rmSync(data, { recursive: true })
  vi.advanceTimersByTime(24 * 3600_000)
  expect(errorLog).toHaveBeenCalledOnce()
  errorLog.mockRestore()
  vi.useRealTimers()
})

test('a server that can’t copy its build, for example on a full disk, still starts', () => {
  const errorLog = vi.spyOn(console, 'error').mockImplementation(() => {})
  const [built, data] = [mkdtempSync(join(folder, 'built-')), mkdtempSync(join(folder, 'data-'))]
  writeFileSync(join(built, 'app.js'), 'app')
  // no file can take the place of this folder
  mkdirSync(join(data, 'app', 'app.js'), { recursive: true })
  // The failed copy returns before any tidying starts, hence the build's own folder and a single
  // logged error.
  expect(keepVersions(built, data)).toBe(built)
  expect(errorLog).toHaveBeenCalledOnce()
  errorLog.mockRestore()
})
