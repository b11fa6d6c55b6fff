/** Starts the built server on a free port with a company of its own, and a browser, for all browser tests. */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { launch } from './browser.ts'

declare module 'vitest' {
  interface ProvidedContext {
    address: string
    browser: string
  }
}

const freePort = () =>
  new Promise<number>((resolve) => {
    const server = createServer()
    server.listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })

export default async function setup(project: TestProject) {
  const folder = mkdtempSync(join(tmpdir(), 'office-'))
  const port = await freePort()
  const server = spawn(process.execPath, ['dist/cloud/main.js'], {
    env: { ...process.env, PORT: String(port), DATA_DIR: join(folder, 'data'), DATABASE_URL: '' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const address = `http://127.0.0.1:${port}`
  await answers(address, server)
  const browser = await launch()
  project.provide('address', address)
  project.provide('browser', browser.endpoint)
  return async () => {
    await browser.close()
    server.kill()
    await new Promise((resolve) => server.once('exit', resolve))
    rmSync(folder, { recursive: true, force: true })
  }
}

async function answers(address: string, server: ReturnType<typeof spawn>) {
  for (let tries = 0; tries < 300; tries++) {
    if (server.exitCode !== null) throw new Error('the server stopped before it answered')
    if (await fetch(address).then((reply) => reply.ok, () => false)) return
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  throw new Error('the server does not answer')
}
