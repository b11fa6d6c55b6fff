import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { openDatabase, sql } from './index.ts'
import { isOutOfReach } from './unreachable.ts'
import { atEnd } from './testing.ts'

/** A proxy to the server whose connections can fall silent, as when the power fails or a firewall drops them. */
async function openProxy(to: string) {
  const { hostname, port } = new URL(to)
  const connected = new Set<Socket>()
  const proxy = createServer((caller) => {
    const server = connect(Number(port), hostname)
    for (const [from, other] of [
      [caller, server],
      [server, caller],
    ] as const) {
      connected.add(from)
      from.on('data', (bytes) => connected.has(from) && other.write(bytes))
      from.on('close', () => connected.has(from) && other.destroy()).on('error', () => {})
    }
  }).listen(0, '127.0.0.1')
  await once(proxy, 'listening')
  atEnd(() => proxy.close())
  const url = new URL(to)
  url.host = `127.0.0.1:${(proxy.address() as AddressInfo).port}`
  url.searchParams.set('query_timeout', '10000')
  return { url: url.href, fallSilent: () => connected.clear() }
}

describe.runIf(process.env.DATABASE_URL)('a database server that falls silent', () => {
  afterEach(() => void vi.useRealTimers())

  test('when the database server falls silent, waiting queries fail, and the next ones get new connections', async () => {
    const { url, fallSilent } = await openProxy(process.env.DATABASE_URL!)
    const db = await openDatabase({ url })
    atEnd(db.close)
    await db.query(sql`select 1`)
    fallSilent()
    const queries = [db.query(sql`select 1`), db.transaction((tx) => tx.query(sql`select 1`))]
    const [first] = await Promise.allSettled(queries)
    expect(first).toMatchObject({ status: 'rejected', reason: expect.toSatisfy(isOutOfReach) })
    expect(await db.query(sql`select 1 as one`)).toEqual([{ one: 1 }])
  })

  test('a process that only waits for notices connects again when the database server has fallen silent', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    const { url, fallSilent } = await openProxy(process.env.DATABASE_URL!)
    const db = await openDatabase({ url })
    atEnd(db.close)
    const heard: string[] = []
    const missed = vi.fn()
    await db.listen('reach', (payload) => heard.push(payload), missed)
    fallSilent()
    vi.advanceTimersByTime(30_000)
    const tell = () => db.notify('reach', 'again').catch(() => {})
    await expect.poll(() => tell().then(() => heard), { interval: 200 }).toContain('again')
    expect(missed).toHaveBeenCalledTimes(1)
  })
})

test.runIf(process.env.DATABASE_URL)(
  'a process that freezes in the middle of a change holds its locks for seconds only',
  async () => {
    const { url, fallSilent } = await openProxy(process.env.DATABASE_URL!)
    const [frozen, other] = [await openDatabase({ url }), await openDatabase({ url: process.env.DATABASE_URL })]
    for (const db of [frozen, other]) atEnd(db.close)
    const takeLock = sql`select pg_advisory_xact_lock(hashtext('goods'))`
    const lost = frozen.transaction(async (tx) => {
      await tx.query(takeLock)
      fallSilent()
      await other.query(takeLock)
      await tx.query(takeLock)
    })
    await expect(lost).rejects.toSatisfy(isOutOfReach)
  },
)

test('if the database can’t be opened, the error names DATABASE_URL, but does not show the password', async () => {
  const opening = openDatabase({ url: 'postgres://office:secret@127.0.0.1:1/books' })
  await expect(opening).rejects.toThrow(/^The database 127.0.0.1:1\/books that DATABASE_URL names .*ECONNREFUSED/)
  await expect(opening).rejects.not.toThrow('secret')
  const unescaped = openDatabase({ url: 'postgres://office:se/cr#et@127.0.0.1:1/books' })
  await expect(unescaped).rejects.toThrow(/^DATABASE_URL is no address. In its password .* %2F/)
})
