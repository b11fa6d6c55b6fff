import { afterAll, expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { dataFolder, post, signIn, startServer } from './server.ts'

const data = dataFolder()
afterAll(() => data.remove())

test('a server killed in the middle of its writes comes back with every one it has confirmed', async () => {
  const first = await startServer(data.folder)
  const token = await signIn(first.address, readSettings().administrator)
  const confirmed: string[] = []
  const writer = async (name: string) => {
    for (let n = 0; ; n++) {
      const contentObj = { content: `${name} ${n}`, receiptUsid: '6a0000000000000000000001' }
      const request = { tbname: 'T_message', M_action: 'TianJia', contentObj }
      confirmed.push((await post(first.address, 'ZSGC', request, token)).data.id)
    }
  }
  const writers = ['甲', '乙', '丙', '丁'].map((name) => writer(name).catch(() => {}))
  await expect.poll(() => confirmed.length, { timeout: 30_000 }).toBeGreaterThan(100)
  await first.stop('SIGKILL')
  await Promise.all(writers)

  const again = await startServer(data.folder)
  // whoever was signed in still is
  const query = { tbname: 'T_message', M_action: 'ChaXunSum', matchObj: {}, projectObj: { content: 1 } }
  const { data: reply } = await post(again.address, 'ZSGC', query, token)
  await again.stop()
  const kept = new Set(reply.data.map((row: { _id: string }) => row._id))
  expect(confirmed.filter((id) => !kept.has(id))).toEqual([])
})
