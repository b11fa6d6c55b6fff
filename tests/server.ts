/** Starts, stops and kills the built server for tests. Each server has its own data folder. */
import { spawn } from 'node:child_process'
import { randomInt } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** The system never picks a port from this range by itself. So a restarted server finds its old port free. */
const PORTS = [11_000, 32_000] as const

export interface Server {
  address: string
  restart: (signal?: NodeJS.Signals) => Promise<void>
  /** The last code for this phone number: without a service for text messages the server prints the codes. */
  code: (mobile: string) => string | undefined
  close: () => Promise<void>
}

/** `fill` may write into the data folder before the server starts. */
export async function openServer(fill?: (folder: string) => Promise<void>): Promise<Server> {
  const folder = mkdtempSync(join(tmpdir(), 'office-'))
  await fill?.(folder)
  const startAnywhere = () => start(folder, String(randomInt(...PORTS)))
  let runningServer = await startAnywhere().catch(startAnywhere)
  const server: Server = {
    address: runningServer.address,
    async restart(signal) {
      await runningServer.stop(signal)
      runningServer = await start(folder, new URL(runningServer.address).port)
    },
    code: (mobile) =>
      [...runningServer.output().matchAll(/Code for (\d+): (\d+)/g)].findLast(([, to]) => to === mobile)?.[2],
    async close() {
      await runningServer.stop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
  return server
}

/** Starts the server, and waits until it prints its address. Port 0 stands for any free port. */
export async function start(folder: string, port = '0') {
  const env = { ...process.env, DATA_DIR: folder, DATABASE_URL: '', PORT: port, NODE_ENV: '' }
  const server = spawn(process.execPath, ['dist/cloud/main.js'], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  const ended = new Promise<void>((resolve) => server.once('exit', () => resolve()))
  let output = ''
  const address = await new Promise<string>((resolve, reject) => {
    server.stdout.on('data', (text) => {
      output += text
      const found = /http:\S+/.exec(output)
      if (found) resolve(found[0])
    })
    void ended.then(() => reject(new Error(`the server did not start: ${output}`)))
  })
  return {
    address,
    output: () => output,
    stop(signal?: NodeJS.Signals) {
      server.kill(signal)
      return ended
    },
  }
}
