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

/** Copies the build and gives its files other names, as the files of another version would have. */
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
  let output = ''
  server.stderr.on('data', (text) => (output += text))
  const address = await new Promise<string>((resolve, reject) => {
    server.stdout.on(
      'data',
      (text) => (output += text) && /http:\S+/.test(output) && resolve(/http:\S+/.exec(output)![0]),
    )
    void ended.then(() => reject(new Error(output)))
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

/** Returns undefined if no server answers, and throws if an answer is cut off or refused. */
const get = (address: string) =>
  new Promise<string | undefined>((resolve, reject) => {
    const request = httpGet(address, { agent }, async (reply) => {
      if (reply.statusCode !== 200) reject(new Error(`${address}: ${reply.statusCode}`))
      else await text(reply).then(resolve, reject)
    })
    request.on('error', () => resolve(undefined))
  })

test.runIf(process.env.DATABASE_URL)('users can open the app at any moment of an update', async () => {
  execFileSync(process.execPath, ['scripts/prepare.js', 'build'])
  const temporary = await temporaryDatabase(process.env.DATABASE_URL!)
  // the old build lies inside the project, where it finds its packages
  const old = mkdtempSync('dist.old-')
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'update-'))
  atEnd(() => [old, DATA_DIR].forEach((folder) => rmSync(folder, { recursive: true, force: true })))
  atEnd(temporary.drop)
  atEnd(() => agent.destroy())
  anotherBuild(old)
  const env = { DATABASE_URL: temporary.url, DATA_DIR }

  const addresses: string[] = []
  let turn = 0
  /** A proxy that sends each request to the next server, and to another one if that server has ended. */
  const ask = async (path: string): Promise<string> => {
    const first = ++turn
    for (let next = 0; next < addresses.length; next++) {
      const answer = await get(addresses[(first + next) % addresses.length] + path)
      if (answer) return answer
    }
    throw new Error(`${path}: nobody there`)
  }
  const openings = { old: 0, new: 0 }
  let goesOn = true
  /** Loads the page and its first files, and then one of the files that the app loads later. */
  const open = async () => {
    const page = await ask('/')
    const first = page.match(NAME)!
    const [later] = (await Promise.all(first.map((name) => ask(`/assets/${name}`)))).join().match(NAME)!.slice(-1)
    await ask(`/assets/${later}`)
    openings[first[0]!.startsWith('old-') ? 'old' : 'new']++
  }
  const failures: unknown[] = []
  const visitor = async () => {
    while (goesOn) await open().catch((failure) => failures.push(failure))
  }

  const oldServer = await start(old, env)
  atEnd(oldServer.stop)
  addresses.push(oldServer.address)
  const visitors = Promise.all([visitor(), visitor(), visitor()])
  const newServer = await start('dist', env)
  atEnd(newServer.stop)
  await expect.poll(() => openings.old).toBeGreaterThan(0)
  expect(openings.new).toBe(0)
  addresses.push(newServer.address)
  await expect.poll(() => openings.new).toBeGreaterThan(10)
  await oldServer.stop()
  const openedBefore = openings.new
  await expect.poll(() => openings.new).toBeGreaterThan(openedBefore + 10)
  goesOn = false
  await visitors
  expect(failures).toEqual([])
})
