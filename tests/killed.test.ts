/*
 * Lets four writers store addresses in parallel, kills the server with SIGKILL after more than 100
 * confirmations, and checks through the same sign-in that no confirmed id is lost.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { sessionOf } from '../scripts/demo/session.ts'
import { enter } from './office.ts'
import { openServer } from './server.ts'
import type { Server } from './server.ts'

let server: Server
beforeAll(async () => void (server = await openServer()))
afterAll(() => server.close())

test('a server killed in the middle of its writes comes back with every one it has confirmed', async () => {
  const { administrator } = readSettings()
  const { store, token, user } = await enter(server.address, administrator)
  const confirmed: string[] = []
  const writer = async (name: string) => {
    for (let n = 0; ; n++) confirmed.push(await store('T_address', { content: `${name} ${n}` }))
  }
  // The catch is attached at once, because the kill makes the endless writers reject while the
  // test still awaits the restart.
  const writers = ['甲', '乙', '丙', '丁'].map((name) => writer(name).catch(() => {}))
  await expect.poll(() => confirmed.length).toBeGreaterThan(100)
  await server.restart('SIGKILL')
  // After this no writer can add another id, so the list is final when it is compared.
  await Promise.all(writers)

  // whoever was signed in still is
  const { ask } = sessionOf(server.address, token, user)
  const { data } = await ask({ tbname: 'T_address', M_action: 'ChaXunSum', matchObj: {}, projectObj: { content: 1 } })
  const kept = new Set(data!.map(({ _id }) => _id))
  expect(confirmed.filter((id) => !kept.has(id))).toEqual([])
})
