import { spawn, type ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'

const DATA_DIR = mkdtempSync(join(tmpdir(), 'killed-'))
let server: ChildProcess | undefined
afterAll(() => {
  server?.kill('SIGKILL')
  rmSync(DATA_DIR, { recursive: true, force: true })
})

/** Starts the built server over the same data each time; resolves its address. */
async function start(): Promise<string> {
  const env = { ...process.env, DATA_DIR, DATABASE_URL: '', PORT: '0', NODE_ENV: '' }
  server = spawn(process.execPath, ['dist/cloud/main.js'], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  let said = ''
  for await (const text of server.stdout!) {
    said += text
    const address = /http:\S+/.exec(said)
    if (address) return address[0]
  }
  throw new Error(`the server did not start: ${said}`)
}

async function post(address: string, name: string, payload: object, token = '') {
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
  const reply = await fetch(`${address}/fn/${name}`, { method: 'POST', headers, body: JSON.stringify(payload) })
  if (!reply.ok) throw new Error(`${reply.status} ${await reply.text()}`)
  return reply.json()
}

test('a server killed in the middle of its writes comes back with every one it has confirmed', async () => {
  const first = await start()
  const params = { username: '13000000001', password: 'vesko-admin' }
  const { token } = await post(first, 'user-center', { action: 'login', params })
  const confirmed: string[] = []
  const writer = async (name: string) => {
    for (let n = 0; ; n++) {
      const contentObj = { content: `${name} ${n}`, receiptUsid: '6a0000000000000000000001' }
      confirmed.push(
        (await post(first, 'ZSGC', { tbname: 'T_message', M_action: 'TianJia', contentObj }, token)).data.id,
      )
    }
  }
  const writers = ['甲', '乙', '丙', '丁'].map((name) => writer(name).catch(() => {}))
  await expect.poll(() => confirmed.length, { timeout: 30_000 }).toBeGreaterThan(100)
  server!.kill('SIGKILL')
  await Promise.all(writers)

  const again = await start()
  // whoever was signed in still is
  const query = { tbname: 'T_message', M_action: 'ChaXunSum', matchObj: {}, projectObj: { content: 1 } }
  const { data } = await post(again, 'ZSGC', query, token)
  const kept = new Set(data.data.map((row: { _id: string }) => row._id))
  expect(confirmed.filter((id) => !kept.has(id))).toEqual([])
})
