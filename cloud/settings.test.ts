import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { withSettings } from './app-files.ts'
import { createServer } from './server.ts'
import { readSettings, warnings } from './settings.ts'
import { testDatabase } from './store/testing.ts'

const DATA_DIR = mkdtempSync(join(tmpdir(), 'settings-'))
afterAll(() => rmSync(DATA_DIR, { recursive: true, force: true }))

test('in production the server doesn’t start with the well-known names and passwords', () => {
  const NODE_ENV = 'production'
  expect(() => readSettings({ NODE_ENV })).toThrow('ADMIN_USER, ADMIN_PASSWORD, DEMO_PASSWORD')
  const own = { NODE_ENV, ADMIN_USER: '13900000000', ADMIN_PASSWORD: 'own', DEMO_PASSWORD: 'open' }
  expect(() => readSettings({ ...own, DEMO_PASSWORD: 'vesko' })).toThrow(/: DEMO_PASSWORD$/)
  expect(() => readSettings({ ...own, ADMIN_USER: '13000000001' })).toThrow(/: ADMIN_USER$/)
  expect(() => readSettings({ ...own, DEMO_PASSWORD: 'own' })).toThrow('another one than ADMIN_PASSWORD')
  for (const name of [NODE_ENV, ' production ', '"production"', "'production '"])
    expect(readSettings({ ...own, NODE_ENV: name }).production).toBe(true)
})

test.each([{ ADMIN_USER: '13000000002' }, { ADMIN_ID: '6a0000000000000000000002' }])(
  'the server does not start if the trial account, which every visitor uses, is the administrator’s: %o',
  (env) => {
    expect(() => readSettings(env)).toThrow('Every visitor signs in')
  },
)

test.each([
  ['DEMO_FILE_SPACE', '4MB', '4'],
  ['PORT', 'office', '8081'],
  ['TRUST_PROXY', 'true', '1'],
  ['NODE_ENV', 'prod', 'development'],
  ['ADMIN_USER', 'administrator', '13900000000'],
  ['DATABASE_URL', 'office:secret@db.example/books', 'postgres://office:secret@db.example/books'],
  ['SMS_URL', 'messages.example', 'https://messages.example/codes'],
  ['APP_ORIGINS', 'https://localhost, https://office.example/', 'https://localhost, https://office.example'],
])('%s may not be “%s”, but may be “%s”; the refusal shows no password', (name, wrong, right) => {
  expect(() => readSettings({ [name]: wrong })).toThrow(new RegExp(`^The setting ${name} must be (?!.*secret)`))
  expect(() => readSettings({ [name]: right })).not.toThrow()
})

test('a server that starts in production warns if SMS_URL or TRUST_PROXY is missing', () => {
  const passwords = { ADMIN_USER: '13900000000', ADMIN_PASSWORD: 'own', DEMO_PASSWORD: 'open' }
  const env = { NODE_ENV: 'production', ...passwords, OPERATOR_FIRM: '青木软件' }
  expect(warnings(readSettings(env))).toEqual(['SMS_URL', 'TRUST_PROXY'].map((name) => expect.stringContaining(name)))
  const complete = { ...env, SMS_URL: 'https://messages.example', TRUST_PROXY: '1' }
  expect(warnings(readSettings(complete))).toEqual([])
  expect(warnings(readSettings({}))).toEqual([])
})

test('the page contains the settings of the app and no secret, and no setting can end the script around it', () => {
  const page = withSettings('<head></head>', readSettings({ AVATAR: '</script>$&', SMS_KEY: 'key' }))
  expect(page).not.toMatch(/vesko-admin|"key"/)
  expect(page.match(/<\/script>/g)).toHaveLength(1)
  expect(JSON.parse(/id="settings">(.*)<\/script>/.exec(page)![1]!)).toMatchObject({ avatar: '</script>$&' })
})

test('a visitor can’t forge his IP address: the server believes only its own proxy', async () => {
  const db = await testDatabase(['uni-id-users'])
  for (const [TRUST_PROXY, expected] of [
    ['', '10.0.0.1'],
    ['1', '2.2.2.2'],
  ] as const) {
    const server = await createServer(db, readSettings({ TRUST_PROXY, DATA_DIR }))
    server.get('/who', (request) => ({ ip: request.ip }))
    const headers = { 'x-forwarded-for': '1.1.1.1, 2.2.2.2' }
    expect((await server.inject({ url: '/who', headers, remoteAddress: '10.0.0.1' })).json()).toEqual({ ip: expected })
    await server.close()
  }
})

test('packed apps may call from their own origins, and pages of other sites may not', async () => {
  const server = await createServer(await testDatabase(['uni-id-users']), readSettings({ DATA_DIR }))
  for (const [origin, answer] of [
    ['capacitor://localhost', 'capacitor://localhost'],
    ['https://localhost', 'https://localhost'],
    ['https://localhost.example', undefined],
  ] as const) {
    const asked = await server.inject({ method: 'OPTIONS', url: '/fn/ZSGC', headers: { origin } })
    expect([origin, asked.statusCode === 204, asked.headers['access-control-allow-origin']]).toEqual([
      origin,
      answer !== undefined,
      answer,
    ])
    const file = await server.inject({ url: '/settings', headers: { origin } })
    expect([file.headers['access-control-allow-origin'], file.headers.vary]).toEqual([
      answer,
      'Origin, Accept-Encoding',
    ])
  }
  await server.close()
})
