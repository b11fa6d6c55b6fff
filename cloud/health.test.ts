import { expect, test, vi } from 'vitest'
import fastify from 'fastify'
import { HEALTH, serveHealth } from './health.ts'
import { testDatabase } from './store/testing.ts'

test('tells whether the database answers, by one question for all who ask', async () => {
  const db = { ...(await testDatabase()) }
  const server = fastify()
  serveHealth(server, db)
  const answers = async () => (await server.inject(HEALTH)).statusCode
  expect(await answers()).toBe(200)
  db.query = vi.fn().mockRejectedValueOnce(new Error('lost'))
  expect(await Promise.all([answers(), answers()])).toEqual([503, 503])
  expect(db.query).toHaveBeenCalledTimes(1)
})
