/*
 * Checks the helpers of system.js with systems, versions and search paths that are passed in, not
 * read from the running machine. The tests that need files share one temporary folder, made when
 * the module loads and removed after the last test.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { areForSystem, fingerprint, isNewEnough, findProgram } from './system.js'

const folder = mkdtempSync(join(tmpdir(), 'system-'))
afterAll(() => rmSync(folder, { recursive: true }))

test.each([
  ['linux', 'x64', 'glibc', true],
  ['linux', 'x64', 'musl', false],
  ['linux', 'arm64', 'glibc', false],
  ['win32', 'x64', undefined, false],
])('packages that were installed on Linux can be used on %s, %s, %s: %s', (os, cpu, libc, fit) => {
  // An empty entry fits every system, and !aix excludes only AIX, so binding alone decides each
  // row. With musl, for example, its os and cpu match but its libc does not.
  const installed = { vue: {}, binding: { os: ['linux'], cpu: ['x64'], libc: ['glibc'] }, tool: { os: ['!aix'] } }
  expect(areForSystem(installed, { os, cpu, libc })).toBe(fit)
})

test.each([
  ['18.20.4', false],
  ['20.18.3', false],
  ['20.19.0', true],
  ['21.7.3', false],
  ['22.11.0', false],
  ['22.12.0', true],
  ['24.0.1', true],
])('Node.js %s is new enough: %s', (version, expected) => {
  expect(isNewEnough(version)).toBe(expected)
})

test('a program is found by its name, on Windows also without its ending', () => {
  for (const file of ['chromium', 'npm.CMD']) writeFileSync(join(folder, file), '')
  const path = ['nowhere', folder].join(delimiter)
  expect(findProgram('chromium', { PATH: path })).toBe(join(folder, 'chromium'))
  expect(findProgram('npm', { PATH: path })).toBeUndefined()
  expect(findProgram('npm', { Path: path, PATHEXT: '.EXE;.CMD' })).toBe(join(folder, 'npm.CMD'))
})

test('the app is built again when the contents of its sources change, and not when only their times do', () => {
  const sources = join(folder, 'sources')
  const write = (name: string, text: string, time: number) => {
    writeFileSync(join(sources, name), text)
    utimesSync(join(sources, name), time, time)
  }
  mkdirSync(sources)
  write('a.ts', 'new', 2e9)
  const before = fingerprint([sources])
  // Times are in seconds. This write changes the text and sets an earlier time; the next restores
  // the text but keeps that time, so only the contents can explain the results.
  write('a.ts', 'old', 1e9)
  expect(fingerprint([sources])).not.toBe(before)
  write('a.ts', 'new', 1e9)
  expect(fingerprint([sources])).toBe(before)
})
