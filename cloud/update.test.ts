/** While an office is updated, servers of two builds run side by side: users who open the app get all its files. */
import { execFileSync, spawn } from 'node:child_process'
import { cpSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { Agent, get as httpGet } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { temporaryDatabase } from './store/temporary.ts'
import { atEnd } from './store/testing.ts'

const NAME = /[\w.-]+-[\w-]{8}\.(?:js|css)\b/g

/** A build whose files have other names, as any change gives them. */
function anotherBuild(folder: string) {
  cpSync('dist', folder, { recursive: true, filter: (file) => !/\.(br|gz)$/.test(file) })
  const assets = join(folder, 'app/assets')
  const names = new Set(readdirSync(assets))
  const renamed = (text: string) => text.replace(NAME, (name) => (names.has(name) ? `old-${name}` : name))
  for (const name of names) {
    const file = join(assets, name)
    if (/\.(js|css)$/.test(name)) writeFileSync(file, renamed(readFileSync(file, 'utf8')))
    renameSync(file, join(assets, renamed(name)))
  }
  const page = join(folder, 'app/index.html')
  writeFileSync(page, renamed(readFileSync(page, 'utf8')))
}

async function start(build: string, env: Record<string, string>) {
  const server = spawn(process.execPath, [join(build, 'cloud/main.js')], { env: { ...process.env, PORT: '0', ...env } })
  const ended = new Promise<void>((resolve) => server.once('exit', () => resolve()))
  let said = ''
  server.stderr.on('data', (text) => (said += text))
  const address = await new Promise<string>((resolve, reject) => {
    server.stdout.on('data', (text) => (said += text) && /http:\S+/.test(said) && resolve(/http:\S+/.exec(said)![0]))
    void ended.then(() => reject(new Error(said)))
  })
  return {
    address,
    stop() {
      server.kill()
      return ended
    },
  }
}

const agent = new Agent({ keepAlive: true })

/** Resolves nothing where no server answers; an answer that is cut off or refused fails. */
const get = (address: string) =>
  new Promise<string | undefined>((resolve, reject) => {
    const request = httpGet(address, { agent }, async (reply) => {
      if (reply.statusCode !== 200) reject(new Error(`${address}: ${reply.statusCode}`))
      else await text(reply).then(resolve, reject)
    })
    request.on('error', () => resolve(undefined))
  })

test.runIf(process.env.DATABASE_URL)('each opening of the app succeeds while it is updated', async () => {
  execFileSync(process.execPath, ['scripts/prepare.js', 'build'])
  const temporary = await temporaryDatabase(process.env.DATABASE_URL!)
  // inside the project, where the old build finds its packages
  const old = mkdtempSync('dist.old-')
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'update-'))
  atEnd(() => [old, DATA_DIR].forEach((folder) => rmSync(folder, { recursive: true, force: true })))
  atEnd(temporary.drop)
  atEnd(() => agent.destroy())
  anotherBuild(old)
  const env = { DATABASE_URL: temporary.url, DATA_DIR }

  const running: string[] = []
  let turn = 0
  /** As a proxy does, it sends each request to the next server, and to another one if that has ended. */
  const ask = async (path: string): Promise<string> => {
    const first = ++turn
    for (let next = 0; next < running.length; next++) {
      const answer = await get(running[(first + next) % running.length] + path)
      if (answer) return answer
    }
    throw new Error(`${path}: nobody there`)
  }
  const opened = { old: 0, new: 0 }
  let goesOn = true
  /** The page with all that it starts with, and a part that is loaded later. */
  const open = async () => {
    const page = await ask('/')
    const first = page.match(NAME)!
    const [later] = (await Promise.all(first.map((name) => ask(`/assets/${name}`)))).join().match(NAME)!.slice(-1)
    await ask(`/assets/${later}`)
    opened[first[0]!.startsWith('old-') ? 'old' : 'new']++
  }
  const failures: unknown[] = []
  const visitor = async () => {
    while (goesOn) await open().catch((failure) => failures.push(failure))
  }

  const before = await start(old, env)
  atEnd(before.stop)
  running.push(before.address)
  const visitors = Promise.all([visitor(), visitor(), visitor()])
  const after = await start('dist', env)
  atEnd(after.stop)
  await expect.poll(() => opened.old).toBeGreaterThan(0)
  expect(opened.new).toBe(0)
  running.push(after.address)
  await expect.poll(() => opened.new).toBeGreaterThan(10)
  await before.stop()
  const openedBefore = opened.new
  await expect.poll(() => opened.new).toBeGreaterThan(openedBefore + 10)
  goesOn = false
  await visitors
  expect(failures).toEqual([])
})
