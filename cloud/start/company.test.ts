/*
 * Sends requests to one test server as founders, colleagues, visitors and the trial user, and
 * checks which default rows, rights and refusals they get. The tests share `world` with its
 * database and trial company, so records of one test are still there in the next. Some tests call
 * `prepare` again on this filled database to stand for a later start. The last one deletes the
 * trial company first.
 */
import { beforeAll, expect, test } from 'vitest'
import { places } from '#app/tables.ts'
import { RECORD_KEY, type Doc } from '#model/request.ts'
import { find } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { prepare } from './index.ts'

let world: Awaited<ReturnType<typeof testServer>>
beforeAll(async () => {
  world = await testServer()
})

/**
 * `defaultRows` gives nothing for tables with `mainID` 'uid' or `startsEmpty`, so they are left
 * out here too.
 */
const tablesWithDefaults = places.filter(({ data }) => data.mainID !== 'uid' && data.defaultData && !data.startsEmpty)

test('a new company has its default rows once, in their order, also after a lost reply', async () => {
  const founder = await world.person('founder')
  // Both requests carry the same key, like one form that is sent again because the answer got
  // lost.
  const contentObj = { groupname: '新公司', [RECORD_KEY]: 'form-1' }
  const add = () => founder.ask('T_group', 'TianJia', { contentObj })
  // The second request leaves the number of companies at 1, so `foundCompany` does not see a new
  // one and adds no rows.
  const [{ id }, again] = [await add(), await add()]
  expect(again.id).toBe(id)
  for (const { data } of tablesWithDefaults) {
    const [field, values = []] = Object.entries(data.defaultData!)[0] ?? []
    const { data: rows } = await founder.ask(data.tbname, 'ChaXun', { matchObj: { gid: id } })
    // Lists show the newest first. The first row gets the time t, the second t - 1, the third t -
    // 2, so they come back in the order of `defaultData`.
    expect(rows!.map((row) => row[field!])).toEqual(values)
    for (const row of rows!) expect(row).toMatchObject({ gid: id, register_date: expect.any(Number) })
  }
  expect((await founder.ask('T_staff', 'ChaXun', { matchObj: { gid: id } })).data).toEqual([])
  const [company] = (await founder.ask('T_group', 'ChaXun', { matchObj: { uid: founder.uid } })).data!
  expect(company).toMatchObject({ _id: id, uid: founder.uid })
})

test('colleagues who open the app together bring deleted default rows back only once; a stranger is refused', async () => {
  const [boss, clerk, guest] = [await world.person('owner'), await world.person('clerk'), await world.person('other')]
  const gid = await world.foundCompany(boss, '空公司')
  await world.employ(boss, gid, clerk)
  const rowsOf = (tbname: string) => find(world.db, tbname, { gid })
  const before = await rowsOf('T_structure')
  await boss.ask('T_structure', 'ShanChu', { matchObj: { gid } })
  const openApp = ({ token }: typeof boss) => world.post('defaultGroupData', { gid }, token)
  expect((await openApp(guest)).status).toBe(403)
  // The four calls wait for each other at the lock in `restoreDefaultRows`. The first one writes
  // the departments; the others find a row and add none. Without the lock, several could find the
  // table empty and fill it twice.
  await Promise.all([boss, clerk, boss, clerk].map(openApp))
  // Only names are compared, because the restored rows are new records with new times.
  const names = (rows: Doc[]) => rows.map((row) => row.structureName)
  expect(names(await rowsOf('T_structure'))).toEqual(names(before))
  expect([await rowsOf('T_stock'), await rowsOf('T_salaryDetail')]).toEqual([[], []])
  expect(await rowsOf('T_staff')).toHaveLength(1)
})

test('a user can found only three companies, even if he sends five requests at the same time', async () => {
  const founder = await world.person('hurried')
  // The lock in `foundCompany` makes the requests of one user take turns. They count 0, 1, 2, 3
  // and 3 earlier companies, and the last two are refused. Without it, all five could count 0.
  const tries = [1, 2, 3, 4, 5].map((n) => founder.ask('T_group', 'TianJia', { contentObj: { groupname: `${n}号` } }))
  const results = await Promise.allSettled(tries)
  expect(results.filter(({ status }) => status === 'fulfilled')).toHaveLength(3)
  // `foundCompany` refuses only after it has written the record, so this also checks that the
  // refused companies are not kept.
  expect(await find(world.db, 'T_group', { uid: founder.uid })).toHaveLength(3)
})

test('a new user can only read in the trial company; the trial account can also add records, but no staff or positions', async () => {
  const { demoGroupId: gid, demo } = world.settings
  const guest = await world.person('guest')
  const asking = { matchObj: { gid } }
  expect((await guest.ask('T_structure', 'ChaXun', asking)).data).not.toEqual([])
  await expect(guest.ask('T_structure', 'TianJia', { contentObj: { gid } })).rejects.toThrow('403')
  const { body } = await world.post('user-center', { action: 'login', params: demo })
  const trial = (tbname: string) =>
    world.post('ZSGC', { tbname, M_action: 'TianJia', contentObj: { gid } }, body.token).then(({ status }) => status)
  // `demoRights` lets the trial user add records in most tables, but gives him `LOOK_ONLY` for
  // positions and staff.
  expect([await trial('T_groupBook'), await trial('T_position'), await trial('T_staff')]).toEqual([200, 403, 403])
})

test('a second start adds no default rows; visitors can read the list of routes, but not change it', async () => {
  const before = await find(world.db, 'T_structure', { gid: world.settings.demoGroupId })
  const write = { matchObj: { name: 'routs', gid: '1' }, contentObj: { name: 'routs', gid: '1', content: [] } }
  // A visitor's write gets an ordinary answer that reports no change, and no error. The checks
  // below show that the list is still there once and has not been emptied.
  expect(await world.visitor('T_config', 'XiuGai', write)).toEqual({ updated: 0 })
  expect(await world.visitor('T_config', 'TianJia', write)).toEqual({ updated: 0 })
  await prepare(world.db, world.settings)
  // Whole records are compared, so rows that were deleted and written anew with other times would
  // fail here.
  expect(await find(world.db, 'T_structure', { gid: world.settings.demoGroupId })).toEqual(before)
  const { data } = await world.visitor('T_config', 'ChaXun', { matchObj: { name: 'routs', gid: '1' } })
  expect(data).toHaveLength(1)
  expect(data![0]!.content.length).toBeGreaterThan(40)
  const remark = await world.visitor('TableRemark', 'ChaXun', { matchObj: { _id: 'T_structure', gid: { $ne: 1 } } })
  expect(remark.data![0]).toMatchObject({ cnTableName: '部组', colName: expect.arrayContaining(['structureName']) })
  const native = { matchObj: { 'city.county.countyCode': '350502' }, projectObj: { provinceName: 1 } }
  expect((await world.visitor('T_native', 'ChaXun', native)).data).toMatchObject([{ provinceName: '福建省' }])
})

test('the server refuses to start if a user has already registered with the administrator’s phone number', async () => {
  const { uid: username } = await world.person('first')
  // The administrator keeps his id and only takes over the number, so `ensureAccount` finds it in
  // an account with another id and throws.
  const administrator = { ...world.settings.administrator, username }
  await expect(prepare(world.db, { ...world.settings, administrator })).rejects.toThrow('registered as')
})

test('the server starts after the administrator has deleted the trial company and some of its positions', async () => {
  const { demoGroupId: gid, administrator } = world.settings
  const { body } = await world.post('user-center', { action: 'login', params: administrator })
  const erase = (tbname: string, matchObj: Doc) => world.asking(body.token)(tbname, 'ShanChu', { matchObj })
  await erase('T_staff', { gid })
  // `ensureDemoCompany` looks for this position first. Without it, it takes another one of the
  // company, as `addDefaultRows` adds nothing to a table that still has rows.
  await erase('T_position', { gid, jobName: '员工' })
  await erase('T_group', { _id: gid })
  await prepare(world.db, world.settings)
  // The staff record is the last thing that `ensureDemoCompany` writes, so finding it shows that
  // the company was made again to the end.
  expect(await find(world.db, 'T_staff', { gid })).toMatchObject([{ name_fid: world.settings.demo.id }])
})
