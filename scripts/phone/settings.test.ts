/*
 * Checks the rules for a firm's own packages without building one. Plain objects take the place of
 * environment variables, a temporary folder that of an old Android project, and short strings
 * those of the plugins' READMEs. The tests share no state, so they can run in any order.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import manifest from '#app/manifest.ts'
import { privacy } from './privacy.ts'
import { readSettings, requireNoKeyIn } from './settings.ts'

// Each false row breaks one value and keeps the other valid, so a throw can be traced to that
// value.
test.each([
  ['https://office.example/', 'example.firm.office', true],
  ['http://office.example', 'example.firm.office', false],
  ['office.example', 'example.firm.office', false],
  ['https://office.example"><script>', 'example.firm.office', false],
  ['https://office.example', 'office', false],
  // the manifest's id has underscores, which iOS refuses; Android refuses hyphens
  ['https://office.example', manifest.appid, false],
  ['https://office.example', 'example.my-firm.office', false],
  ['https://office.example', 'example.my_firm.office', false],
])('the app for %s with the id %s can be packed: %s', (SERVER, APP_ID, isFit) => {
  const read = () => readSettings({ SERVER, APP_ID })
  // The first row's address ends in a slash, which readSettings strips, so the expected server has
  // none.
  if (isFit) expect(read()).toMatchObject({ server: 'https://office.example', id: APP_ID })
  else expect(read).toThrow()
})

test('a firm signs its packages with the team and the key that it has set', () => {
  const read = (more: object) =>
    readSettings({ SERVER: 'https://office.example', APP_ID: 'example.firm.office', ...more })
  expect(read({})).toMatchObject({ team: '', key: undefined })
  // Only the file's existence is checked, so package.json serves as a key. Its path comes back
  // absolute.
  const key = { file: resolve('package.json'), alias: 'office' }
  const wanted = { APPLE_TEAM: 'A1B2C3D4E5', ANDROID_KEY: 'package.json', ANDROID_KEY_ALIAS: 'office' }
  expect(read(wanted)).toMatchObject({ team: 'A1B2C3D4E5', key })
  expect(() => read({ APPLE_TEAM: 'Office Ltd' })).toThrow('APPLE_TEAM')
  expect(() => read({ ANDROID_KEY: 'nowhere.jks' })).toThrow('there is no nowhere.jks')
})

test('the command refuses to delete an old project that contains the key for signing packages', () => {
  const project = mkdtempSync(join(tmpdir(), 'android-'))
  // Registered before the first expectation, so the folder goes even when one fails.
  onTestFinished(() => rmSync(project, { recursive: true }))
  const [made, named] = [join(project, 'app/office.jks'), join(project, 'key')]
  mkdirSync(join(project, 'app'))
  writeFileSync(named, '')
  expect(() => requireNoKeyIn(project)).not.toThrow()
  // The name `key` has no telling extension: it is refused only when its path is passed in.
  expect(() => requireNoKeyIn(project, named)).toThrow(named)
  // An office.jks is found by its extension, even in a subfolder.
  writeFileSync(made, '')
  expect(() => requireNoKeyIn(project)).toThrow(made)
})

test('the privacy file tells Apple why a plugin uses a function of iOS, with the reason from the plugin’s README', () => {
  const readme = '<string>NSPrivacyAccessedAPICategoryFileTimestamp</string>\n<array>\n<string>C617.1</string>'
  expect(privacy(['# Clipboard', readme])).toMatch(/FileTimestamp<[^]*<string>C617.1</)
  expect(() => privacy(['# Clipboard'])).toThrow('no longer say')
})
