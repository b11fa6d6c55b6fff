/*
 * Sends uploads and downloads through the file routes on a real port, with a test database and a
 * temporary folder. The stub for callers takes the token itself as the user's id, so each test
 * picks its account by the token. Stored files and used space add up from test to test, which is
 * why the tests compare counts with one taken just before. Only the shutdown test has a server and
 * a database of its own.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { request, type ClientRequest } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import fastify from 'fastify'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { turnClock } from '#model/clock.ts'
import { Refusal, sql } from '#cloud/store/index.ts'
import { testDatabase } from '#cloud/store/testing.ts'
import files from './index.ts'
import { nameFor } from './store-file.ts'

const dataDir = mkdtempSync(join(tmpdir(), 'files-'))
const server = fastify()
const callers = { byToken: async (token: string) => ({ uid: token }) }
/**
 * The spaces are in MB: the account whose id is trial gets 1, all others get 1000.
 */
const settings = { dataDir, fileSpace: 1000, demoFileSpace: 1, freeSpace: 1, demo: { id: 'trial' } }
let address: string

beforeAll(async () => {
  // the clock stands still: a new month would begin a new folder, which the tests would count as a file
  turnClock(Date.now())
  server.setErrorHandler<Error>((error, _request, reply) =>
    reply.code(error instanceof Refusal ? error.status : 500).send({ msg: error.message }),
  )
  // The routes must be there before the server listens, because fastify takes no new ones
  // afterwards.
  await files(server, { db: await testDatabase(), settings, callers } as any)
  address = await server.listen({ port: 0, host: '127.0.0.1' })
})
afterAll(async () => {
  // Closing waits for running uploads, so none of them still writes in the folder when it is
  // removed.
  await server.close()
  rmSync(dataDir, { recursive: true, force: true })
})

const upload = (name: string, body: string, token = 'me') =>
  fetch(`${address}/files/?name=${encodeURIComponent(name)}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'text/plain' },
    body,
  })
const stored = async (name: string, body: string) => address + (await (await upload(name, body)).json()).path
/**
 * Folders count as well as files: an upload adds its own folder and the file in it, thus two
 * entries. The folder of the month stays even after a failed upload, so a comparison needs an
 * earlier upload to have made it.
 */
const countStored = () => readdirSync(join(dataDir, 'files'), { recursive: true }).length

test('two files of one name stay two files', async () => {
  const [one, other] = [await stored('合同.pdf', 'first'), await stored('合同.pdf', 'second')]
  expect(one).not.toBe(other)
  expect(decodeURI(one)).toMatch(/\/合同\.pdf$/)
  expect([await (await fetch(one)).text(), await (await fetch(other)).text()]).toEqual(['first', 'second'])
})

test.each([
  ['a.png', 'image/png', 'inline'],
  ['a.JPG', 'image/jpeg', 'inline'],
  ['voice.mp3', 'audio/mpeg', 'inline'],
  ['a.svg', 'application/octet-stream', 'attachment'],
  ['a.html', 'application/octet-stream', 'attachment'],
  ['a.pdf', 'application/octet-stream', 'attachment'],
  ['constructor', 'application/octet-stream', 'attachment'],
])('a file named %s is served as %s, %s', async (name, type, disposition) => {
  // The content is the same in every case, so the headers can depend on the name only.
  const { headers } = await fetch(await stored(name, '<script>'))
  expect(headers.get('content-type')).toBe(type)
  expect(headers.get('content-disposition')).toBe(disposition)
  expect(headers.get('x-content-type-options')).toBe('nosniff')
})

test('a recording can be played from its middle', async () => {
  // Both ends of a range are included: bytes 4 to 6 are three bytes.
  const reply = await fetch(await stored('voice.mp3', '0123456789'), { headers: { range: 'bytes=4-6' } })
  expect([reply.status, await reply.text()]).toEqual([206, '456'])
})

test('the server refuses files once an account has used up its space, which is smaller for the trial account', async () => {
  const file = 'x'.repeat(600_000)
  const outcomes = async (token: string, count: number) => {
    // The uploads run at the same time on purpose: space is taken before a file is written, so
    // they can't all count on the same free space. With its folder a file takes 608,192 bytes, and
    // two of them exceed 1 MB.
    const replies = await Promise.all(Array.from({ length: count }, () => upload('a.txt', file, token)))
    return replies.filter(({ status }) => status === 200).length
  }
  expect([await outcomes('trial', 3), await outcomes('somebody', 3)]).toEqual([1, 3])
  expect((await upload('b.txt', 'x', 'trial')).status).toBe(200)
  // empty files take space, too
  const empty = await Promise.all(Array.from({ length: 60 }, () => upload('c.txt', '', 'trial')))
  // The trial account has used 608,192 + 8,193 = 616,385 of 1,048,576 bytes. At 8,192 bytes for
  // each empty file at most 52 more fit, so some of the 60 must be refused.
  expect(empty.filter(({ status }) => status === 413).length).toBeGreaterThan(0)
})

test('only signed-in people store files', async () => {
  const before = countStored()
  expect((await upload('a.txt', 'x', '')).status).toBe(401)
  expect(countStored()).toBe(before)
})

/** Sends pieces without announcing their length, and returns the answer's status, or undefined without an answer. */
const stream = (pieces: Buffer[], end: (sent: ClientRequest) => unknown = (sent) => sent.end()) =>
  new Promise<number | undefined>((resolve) => {
    const { port } = server.server.address() as AddressInfo
    const headers = { authorization: 'Bearer me', 'content-type': 'x/y' }
    const sent = request({ port, host: '127.0.0.1', path: '/files/?name=x.bin', method: 'POST', headers }, (reply) =>
      resolve(reply.resume().statusCode),
    )
    // The server may cut the connection while pieces are still being sent. Then no status arrives,
    // and without this handler the error would end the test run.
    sent.on('error', () => resolve(undefined))
    for (const piece of pieces) sent.write(piece)
    end(sent)
  })

test('a file of 95 MB is refused, whether or not its length was announced, and a smaller one is stored', async () => {
  const before = countStored()
  const mb = Buffer.alloc(1024 * 1024)
  // Without an announced length the upload passes the first check and is stopped while it is being
  // written, at the 95th piece. The sender may see a broken connection in place of 413, so only
  // success is ruled out.
  expect(await stream(Array(95).fill(mb))).not.toBe(200)
  expect((await upload('x.bin', 'x'.repeat(95 * 1024 * 1024))).status).toBe(413)
  // The folder of the refused file is removed without regard to when the sender notices the end,
  // hence the polling.
  await expect.poll(countStored).toBe(before)
  // One byte less than 95 MB is the largest file that is allowed.
  expect(await stream([...Array(94).fill(mb), mb.subarray(1)])).toBe(200)
})

test('nothing stays of an upload that breaks off', async () => {
  const before = countStored()
  await stream([Buffer.alloc(100)], async (sent) => {
    // Breaking off before the server has made the folder would prove nothing about its removal.
    await expect.poll(countStored).toBeGreaterThan(before)
    sent.destroy()
  })
  await expect.poll(countStored).toBe(before)
})

test('when the server shuts down during an upload, the unfinished file takes none of the user’s space', async () => {
  // The upload never sends its remaining 999 bytes, so closing has to cut its connection and not
  // wait for it.
  const ending = fastify({ forceCloseConnections: true })
  const db = await testDatabase()
  await files(ending, { db, settings, callers } as any)
  await ending.listen({ port: 0, host: '127.0.0.1' })
  const { port } = ending.server.address() as AddressInfo
  const headers = { authorization: 'Bearer me', 'content-type': 'x/y', 'content-length': 1000 }
  const sent = request({ port, host: '127.0.0.1', path: '/files/?name=x.bin', method: 'POST', headers })
  sent.on('error', () => {}).write('x')
  // Reads the first row without asking whose it is, which works because this database has a single
  // user. Before the upload has taken its space there is no row, and the result is undefined.
  const taken = async () => (await db.query<{ bytes: number }>(sql`select bytes from file_space`))[0]?.bytes
  await expect.poll(taken).toBeGreaterThan(0)
  await ending.close()
  // The upload took 1000 + 8192 bytes and gave all of them back. No polling is needed, since
  // closing waits until running uploads have settled.
  expect(await taken()).toBe(0)
})

test('nothing outside the folder can be written or read', async () => {
  const reply = await stored('../../secret.txt', 'mine')
  // Everything up to the last slash is cut from the name. The 22 characters are the 16 random
  // bytes of the folder's name in base64url.
  expect(decodeURI(reply)).toMatch(/files\/\d{6}\/[\w-]{22}\/secret\.txt$/)
  expect(readFileSync(join(dataDir, decodeURI(new URL(reply).pathname)), 'utf8')).toBe('mine')
  expect((await server.inject('/files/..%2f..%2fetc%2fpasswd')).statusCode).toBeGreaterThanOrEqual(400)
})

// Stems are cut to 40 characters and extensions to 10, counted as whole characters. In the last
// case the tenth is 𠮷, which takes two units of a JavaScript string, so a plain slice would keep
// half of it. A stem of which nothing is left becomes file.
test.each([
  ['C:\\photos\\我的 照片.jpeg', '我的 照片.jpeg'],
  ['100%#?.txt', '100___.txt'],
  ['..', 'file'],
  ['', 'file'],
  ['.profile', 'file.profile'],
  ['no extension', 'no extension'],
  [`${'长'.repeat(300)}.docx`, `${'长'.repeat(40)}.docx`],
  ['报价.一二三四五六七八九𠮷田', '报价.一二三四五六七八九𠮷'],
])('a file that is uploaded as %j is stored as %j', (given, name) => expect(nameFor(given)).toBe(name))
