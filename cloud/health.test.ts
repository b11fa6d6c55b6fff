/*
 * Runs the health route on a bare fastify server with `inject`, so no port is opened. One test
 * makes the database fail, the other demands more free space than the disk has.
 */
import { expect, test, vi } from 'vitest'
import fastify from 'fastify'
import { HEALTH, serveHealth } from './health.ts'
import { testDatabase } from './store/testing.ts'

test('a monitoring program learns whether the database answers; many requests at once cost one query', async () => {
  const db = { ...(await testDatabase()) }
  const server = fastify()
  serveHealth(server, db, { dataDir: '.', freeSpace: 0 })
  const answers = async () => (await server.inject(HEALTH)).statusCode
  await expect.poll(answers).toBe(200)
  db.query = vi.fn().mockRejectedValueOnce(new Error('lost'))
  // Both requests share the question in progress, so the single rejection gives both a 503.
  expect(await Promise.all([answers(), answers()])).toEqual([503, 503])
  expect(db.query).toHaveBeenCalledTimes(1)
})

test('the health check says that the disk is full, and the log says it once', async () => {
  const consoleLog = vi.spyOn(console, 'info').mockImplementation(() => {})
  const server = fastify()
  serveHealth(server, await testDatabase(), { dataDir: '.', freeSpace: 999_999_999 })
  for (const _ of [1, 2]) {
    const answer = async () => (await server.inject(HEALTH)).json()
    await expect.poll(answer).toEqual({ database: true, room: false })
  }
  // The check at the start already logs; later ones find nothing changed and stay silent.
  expect(consoleLog.mock.calls).toEqual([[expect.stringContaining('nothing new is taken')]])
  await server.close()
})
