/*
 * Checks the daily limit on written bytes, both through requests to a test server and through
 * `limitedWrite` itself. The tests lower the limits in `settings` after the server has started,
 * write until a refusal comes, and read the sums in the table `write_space`. They also show what
 * stays possible beyond a limit: deleting and, on a nearly full disk, changing records.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DAY, now, turnClock } from '#model/clock.ts'
import { openSession } from '#cloud/account/session.ts'
import { insert, sql } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { limitedWrite } from './daily-writes.ts'

// the clock stands still: at midnight the server would begin to count anew
beforeEach(() => turnClock(Date.now()))
afterEach(() => turnClock())

/**
 * Random characters, because the database could compress repeated ones and write fewer bytes than
 * the tests count on. They come in pieces of ten: a length of 200,000 makes 20,000 pieces.
 */
const incompressible = (length: number) =>
  Array.from({ length: length / 10 }, () => Math.random().toString(36).slice(2, 12).padEnd(10, '0')).join('')

test('a user who has written too much today is refused, and can still delete', async () => {
  const { db, settings, asking, person } = await testServer()
  settings.demoWriteSpace = 1
  const askAsTrialUser = asking((await openSession(db, settings.demo.id)).token)
  const add = () => askAsTrialUser('T_friend', 'TianJia', { contentObj: { text: incompressible(200_000) } })
  // Eight times 200 kB exceed the limit of 1 MB, so some additions may be refused already;
  // `allSettled` lets the test go on.
  const outcomes = await Promise.allSettled(Array.from({ length: 8 }, add))
  expect(outcomes.filter(({ status }) => status === 'fulfilled').length).toBeGreaterThan(3)
  await expect(add()).rejects.toThrow('409 今天写入的数据已达上限')
  // refused writes count, too: they have taken disk space
  const { bytes } = (await db.query<{ bytes: number }>(sql`select bytes from write_space`))[0]!
  expect(bytes).toBeGreaterThan(1024 * 1024)
  // a change writes the whole record anew, however little it says
  await expect(
    Promise.all(Array.from({ length: 5 }, (_, at) => askAsTrialUser('T_friend', 'XiuGai', { contentObj: { at } }))),
  ).rejects.toThrow('409')
  expect(
    (await askAsTrialUser('T_friend', 'ShanChu', { matchObj: { text: { $ne: '' } } })).affectedDocs,
  ).toBeGreaterThan(3)
  // The limit belongs to one user: another can still add, and a day later so can the first.
  await (await person('somebody')).ask('T_friend', 'TianJia', { contentObj: { text: incompressible(200_000) } })
  turnClock(now() + DAY)
  await add()
})

test.each(['written', 'undone'])('small writes over several processes count together: %s', async (outcome) => {
  const { db, settings } = await testServer()
  settings.writeSpace = 1
  // Each copy of `db` stands for a process with its own count of bytes not yet reported.
  const processes = Array.from({ length: 3 }, () => ({ db: { ...db }, me: { uid: 'sly' }, settings }))
  const writeByProcess = (at: number) =>
    limitedWrite(processes[at % processes.length]!, 'add', async (tx) => {
      await insert(tx, 'T_friend', [{ remark: incompressible(50_000) }])
      // The error rolls the insert back, yet its bytes must count like those of a finished write.
      if (outcome === 'undone') throw new Error(outcome)
    }).then(
      () => 'written',
      ({ message }) => message,
    )
  const outcomes = []
  for (let at = 0; at < 40; at++) outcomes.push(await writeByProcess(at))
  const count = outcomes.filter((one) => one === outcome).length
  // 1 MB has room for about 21 writes of 50 kB, and up to 100 kB unreported in each of three
  // processes for about 6 more.
  expect(count).toBeGreaterThan(10)
  // each process adds the user's bytes to the common sum only after every 100 kB, so he can exceed his limit a little
  expect(count).toBeLessThan(32)
  expect(outcomes.slice(-3)).toEqual(Array(3).fill('今天写入的数据已达上限，请明天再试'))
  // A process that has just started has counted nothing itself, so the refusal must come from the
  // common sum.
  processes[0] = { ...processes[0]!, db: { ...db } }
  expect(await writeByProcess(0)).toMatch('已达上限')
})

test('a trial deletion, by which the server finds out whether goods are in use, counts as a write', async () => {
  const { db, settings, asking, post } = await testServer()
  // a PostgreSQL server keeps its log on a disk of its own, where it is not counted
  if (db.concurrency > 1) return
  settings.demoWriteSpace = 1
  const { token } = await openSession(db, settings.demo.id)
  const askAsTrialUser = asking(token)
  const gid = (await askAsTrialUser('T_group', 'TianJia', { contentObj: { groupname: '试试' } })).id!
  // Inserted past the limit, so that the questions below use up the trial user's 1 MB.
  await insert(
    db,
    'T_Product',
    Array.from({ length: 8000 }, (_, at) => ({ gid, name: `商品 ${at}` })),
  )
  // The position in the write-ahead log grows with what is written, so two readings differ by the
  // bytes that came between.
  const bytesWritten = async () =>
    (await db.query<{ bytes: number }>(sql`select pg_current_wal_insert_lsn() - '0/0' as bytes`))[0]!.bytes
  const ask = async () => (await post('getUses', { tbname: 'T_Product', matchObj: { gid } }, token)).status
  const before = await bytesWritten()
  for (let times = 0; times < 12; times++) expect(await ask()).toBe(200)
  expect(await bytesWritten()).toBeLessThan(before + 3 * 1024 * 1024)
  await expect(askAsTrialUser('T_Product', 'TianJia', { contentObj: { gid } })).rejects.toThrow(
    '409 今天写入的数据已达上限',
  )
  expect(await askAsTrialUser('T_Product', 'ShanChu', { matchObj: { gid } })).toEqual({ affectedDocs: 8000 })
})

test('after many refused deletions, a user who has written too much has to wait before the next one', async () => {
  const { db, settings, person, foundCompany } = await testServer()
  const boss = await person('boss')
  const gid = await foundCompany(boss, '甲公司')
  const [used, free] = (await insert(db, 'T_Product', [{ gid, used: 1 }, { gid }])).ids
  settings.writeSpace = 0
  const remove = (_id?: string) => boss.ask('T_Product', 'ShanChu', { matchObj: { _id, gid } })
  expect(await remove(free)).toEqual({ affectedDocs: 1 })
  await expect(remove(used)).rejects.toThrow('已经被使用')
  const refusal = () => remove(used).catch(({ message }) => message)
  // Repeats the refused deletion until the failures have added up to a wait.
  await expect.poll(refusal).toMatch('429 删除失败次数过多')
})

test('a refused write does not count the bytes that other users write at the same time', async () => {
  const { db, person } = await testServer()
  const { ask } = await person('refused')
  let isOver = false
  // Each insert is larger than the 100 kB after which a process reports its bytes, so one counted
  // wrongly would leave a row in `write_space`.
  const others = async () => {
    while (!isOver) await insert(db, 'T_friend', [{ remark: incompressible(200_000) }])
  }
  const refused = expect(ask('T_address', 'XiuGai', { matchObj: { _id: 'a' }, contentObj: { $inc: 1 } })).rejects
  // `finally` ends the other writes even when the expectation fails; otherwise the loop would go
  // on.
  await Promise.all([others(), refused.toThrow('400').finally(() => (isOver = true))])
  expect(await db.query(sql`select uid from write_space`)).toEqual([])
})

test('on a nearly full disk users can change and delete records, but not add any', async () => {
  const { settings, person } = await testServer()
  const { ask } = await person('somebody')
  const { id: _id } = await ask('T_address', 'TianJia', { contentObj: { recipient: '江小雪' } })
  // Demands 1e9 MB free, more than the disk has, but only after the record to change has been
  // added.
  settings.freeSpace = 1e9
  await expect(ask('T_address', 'TianJia', { contentObj: {} })).rejects.toThrow('409 服务器磁盘空间不足')
  expect(await ask('T_address', 'XiuGai', { matchObj: { _id }, contentObj: { city: '广州' } })).toEqual({ updated: 1 })
  expect(await ask('T_address', 'ShanChu', { matchObj: { _id } })).toEqual({ affectedDocs: 1 })
})

test('when the server stops a slow change, the bytes written until then still count towards the daily limit', async () => {
  const { db, person } = await testServer()
  // a PostgreSQL server lets slow changes run longer
  if (db.concurrency > 1) return
  const who = await person('slow')
  await insert(
    db,
    'T_friend',
    Array.from({ length: 100 }, () => ({ uid: who.uid, remark: incompressible(100_000) })),
  )
  // `in_time()` ends the change at its 91st call, so that a slow machine gets as far as a quick one
  await db.query(sql`create sequence looks`)
  // Up to the 90th call this is 1 / 1 = 1, hence true; the 91st divides by zero, and the error
  // breaks off the change.
  await db.query(sql`
    create or replace function in_time(ms int) returns boolean language sql volatile as
      $$ select 1 / (nextval('looks') <= 90)::int = 1 $$`)
  await expect(who.ask('T_friend', 'XiuGai', { matchObj: {}, contentObj: { a: 1 } })).rejects.toThrow('413')
  const [{ bytes } = { bytes: 0 }] = await db.query<{ bytes: number }>(sql`select bytes from write_space`)
  // The whole change would write about 10 MB, so a good part of it must have been counted.
  expect(bytes).toBeGreaterThan(5 * 1024 * 1024)
})
