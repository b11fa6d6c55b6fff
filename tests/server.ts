/** The built server, for tests that start, stop or kill it, and requests made by hand. */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export interface Server {
  address: string
  stop: (signal?: NodeJS.Signals) => Promise<void>
}

/** A data folder of the test's own; it goes with the test. */
export function dataFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'office-'))
  return { folder, remove: () => rmSync(folder, { recursive: true, force: true }) }
}

/** Resolves once the server says where it listens: a port that was free. */
export async function startServer(folder: string): Promise<Server> {
  const env = { ...process.env, DATA_DIR: folder, DATABASE_URL: '', PORT: '0', NODE_ENV: '' }
  const server = spawn(process.execPath, ['dist/cloud/main.js'], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  const ended = new Promise<void>((resolve) => server.once('exit', () => resolve()))
  let said = ''
  const address = await new Promise<string>((resolve, reject) => {
    server.stdout.on('data', (text) => {
      said += text
      const found = /http:\S+/.exec(said)
      if (found) resolve(found[0])
    })
    void ended.then(() => reject(new Error(`the server did not start: ${said}`)))
  })
  return {
    address,
    stop(signal) {
      server.kill(signal)
      return ended
    },
  }
}

/** A request as anybody can make it, without the app. */
export const request = (address: string, name: string, payload: object, token = '') =>
  fetch(`${address}/fn/${name}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: JSON.stringify(payload),
  })

export async function post(address: string, name: string, payload: object, token = '') {
  const reply = await request(address, name, payload, token)
  if (!reply.ok) throw new Error(`${reply.status} ${await reply.text()}`)
  return reply.json()
}

export const signIn = async (address: string, { username, password }: { username: string; password: string }) =>
  (await post(address, 'user-center', { action: 'login', params: { username, password } })).token as string
