/*
 * Tests what users can do to records that are not theirs to decide on: another company's books,
 * the default marks of records, the answers to their own requests, and the server's space. Two
 * companies with different owners share one test server. Requests go through the server as a user
 * would send them, and the checks then mostly read the stored records, since a harmful request may
 * be refused or just ignored. The tests share the clock, both companies and what earlier tests
 * have left there, so records are looked up by their own ids.
 */
import { randomBytes } from 'node:crypto'
import { beforeAll, expect, test } from 'vitest'
import { turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { Office, type Person, type World } from '#cloud/posting/testing.ts'
import { insert, sql } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

let world: World, boss: Person, stranger: Person
let ourOffice: Office, foreignOffice: Office

beforeAll(async () => {
  // the clock stands still, since limits for failed deletions and for a day's writes are tested here
  turnClock(Date.now())
  world = await testServer()
  ;[boss, stranger] = [await world.person('boss'), await world.person('stranger')]
  ourOffice = new Office(world, boss, await world.foundCompany(boss, '甲公司'))
  foreignOffice = new Office(world, stranger, await world.foundCompany(stranger, '乙公司'))
})

/**
 * `gid` stands before the spread, so a record may name another company. Only `person` and `gid` of
 * the office are read.
 */
const add = async (tbname: string, record: object, { person, gid } = ourOffice) =>
  (await person.ask(tbname, 'TianJia', { contentObj: { gid, ...record } })).id!

test('a stranger who writes our ids into his books can’t keep us from deleting our records', async () => {
  const { gid } = ourOffice
  const partner = await add('T_groupBook', { nickname: '松针' })
  const goods = await add('T_Product', { name: '纸', existCount: 9 })
  const delivery = (supplier_fid: string) => ({
    supplier_fid,
    detail: [{ unit: '张', unitPrice: 2, quantity: 1, productId: { _id: goods } }],
  })
  // The stranger's delivery names both our partner and our goods. Our own delivery names
  // 'somebody', so that the stranger's is the only voucher with our partner.
  await foreignOffice.save('T_outProduct', foreignOffice.new(delivery(partner)))
  const { id } = await ourOffice.save('T_outProduct', ourOffice.new(delivery('somebody')))
  // a stranger's lines, which together are longer than an answer of the server may be
  for (let at = 0; at < 9; at++) await add('T_outDetail', { sid: id, text: '长'.repeat(1_900_000) }, foreignOffice)
  // The nine foreign lines carry the `sid` of this voucher. Each has 1,900,000 characters of three
  // bytes in UTF-8, together about 51 million bytes, and removing the voucher must still work.
  await ourOffice.remove('T_outProduct', id)
  // A stock of 9 shows that the stranger's delivery has not moved it, and that our own quantity of
  // 1 was taken back.
  expect(await world.stored('T_Product', goods)).toMatchObject({ existCount: 9, used: 0 })
  const erase = (tbname: string, _id: string) => boss.ask(tbname, 'ShanChu', { matchObj: { _id, gid } })
  expect(await erase('T_Product', goods)).toEqual({ affectedDocs: 1 })
  expect(await erase('T_groupBook', partner)).toEqual({ affectedDocs: 1 })
})

test('a user can’t make a record grow without end, neither by many changes nor by choosing his main company', async () => {
  const { gid, person } = foreignOffice
  const second = await world.foundCompany(person, '丙公司')
  // This is 120,000 bytes in UTF-8. Two such fields are accepted, the third would bring the record
  // to 360,000. As the three changes are equally long, the 413 must come from the size of the
  // whole record.
  const long = '长'.repeat(40_000)
  const write = (M_action: 'XiuGai' | 'MoRen', contentObj: object) =>
    person.ask('T_group', M_action, { matchObj: { _id: gid, uid: person.uid }, contentObj })
  for (const field of ['text', 'more']) await write('XiuGai', { [field]: long })
  await expect(write('XiuGai', { most: long })).rejects.toThrow('413')
  await expect(write('MoRen', { more: long })).rejects.toThrow('400')
  await write('XiuGai', { text: '', main_bit: '1' })
  // `MoRen` writes its content to the user's other records and not to the chosen one, so the
  // second company gets the 0. Its missing `more` shows that the refused call above left nothing
  // there.
  await write('MoRen', { main_bit: 0 })
  const secondCompany = (await world.stored('T_group', second))!
  expect([secondCompany.main_bit, secondCompany.more]).toEqual([0, undefined])
})

test.each([
  ['T_staff', 'register_ip'],
  ['T_staff', 'name_fid'],
  ['T_outProduct', 'save_key'],
  ['T_inMoneyDetail', 'sid'],
  ['T_outDetail', 'line_key'],
])('a user can choose the default record of %s, but can’t change the field %s that way', async (tbname, field) => {
  const { gid } = ourOffice
  const before = { gid, uid: boss.uid, [field]: 'kept' }
  // Inserted directly into the database, as the user could not set some of these fields himself.
  // Only the first record carries the mark `own`.
  const [_id, other] = (await insert(world.db, tbname, [{ ...before, own: '1' }, before])).ids as [string, string]
  const make = (contentObj: object) => boss.ask(tbname, 'MoRen', { matchObj: { _id, gid }, contentObj })
  // The request may fail or be ignored, so errors are dropped here and the stored values decide.
  for (let times = 0; times < 2; times++) await make({ [field]: 0 }).catch(() => {})
  await make({ own: 0 })
  expect(await world.stored(tbname, _id)).toMatchObject({ [field]: 'kept', own: '1' })
  expect(await world.stored(tbname, other)).toMatchObject({ [field]: 'kept', own: 0 })
})

test('a worker can’t make his boss’s company his main one: he and his boss keep their main companies', async () => {
  const clerk = await world.person('keeps-the-company')
  // The clerk gets the right to edit the company, so a missing right can’t be what stops him
  // below.
  await world.employ(boss, ourOffice.gid, clerk, { T_group: { edit: true } })
  const own = await world.foundCompany(clerk, '丁公司')
  const mark = (_id: string, uid: string, person: Person) =>
    person.ask('T_group', 'MoRen', { matchObj: { _id, uid }, contentObj: { main_bit: 0 } })
  for (const [_id, person] of [
    [ourOffice.gid, boss],
    [own, clerk],
  ] as const)
    await person.ask('T_group', 'XiuGai', { matchObj: { _id }, contentObj: { main_bit: '1' } })
  // The filter asks for the boss's company with the clerk's `uid` and finds nothing. The clerk's
  // own mark must then stay too, or he would be left without a main company.
  expect(await mark(ourOffice.gid, clerk.uid, clerk)).toEqual({ updated: 0 })
  for (const _id of [ourOffice.gid, own]) expect(await world.stored('T_group', _id)).toMatchObject({ main_bit: '1' })
  await expect(mark(foreignOffice.gid, clerk.uid, clerk)).rejects.toThrow('404')
})

test('a worker can’t grant his own requests, and his boss can', async () => {
  const { gid } = ourOffice
  const clerk = await world.person('clerk')
  const all = { add: true, edit: true }
  await world.employ(boss, gid, clerk, { T_holiday: all, T_declareMoney: all })
  // 0 waits for an answer, 1 is granted, 2 paid, 3 refused
  const granted = { supplier_fid: 'clerk', audit: '2' }
  for (const person of [clerk, boss]) {
    // Spreading an `Office` loses the methods of its class, which `add` does not need. The claim
    // below is saved through `by`, because it calls such methods.
    const leave = await add('T_holiday', granted, { ...ourOffice, person } as Office)
    await person.ask('T_holiday', 'XiuGai', { matchObj: { _id: leave, gid }, contentObj: { cause: '婚', audit: '1' } })
    const claims = ourOffice.by(person)
    const { id: claim } = await claims.save('T_declareMoney', claims.new({ ...granted, detail: [] }))
    const states = [await world.stored('T_holiday', leave), await world.stored('T_declareMoney', claim)]
    // The boss's leave was added with '2' and then changed to '1', his claim was saved with '2'.
    // For the clerk both stay at '0', whether he sends the answer with a new record, a change or a
    // voucher's form.
    expect(states.map((one) => one!.audit)).toEqual(person === boss ? ['1', '2'] : ['0', '0'])
  }
})

test.each(['T_holiday', 'T_lendMoney', 'T_declareMoney'])(
  'a worker can’t answer his own request in %s, nor change the answer of his boss',
  async (tbname) => {
    const { gid } = ourOffice
    const clerk = await world.person(`asks-${tbname}`)
    await world.employ(boss, gid, clerk, { [tbname]: { add: true, edit: true } })
    // Each state is inserted directly, so that the clerk meets requests which are open, granted or
    // refused.
    for (const audit of ['', '0', '1', '3']) {
      const [_id] = (await insert(world.db, tbname, [{ gid, uid: clerk.uid, supplier_fid: 'clerk', audit }])).ids
      const send = (M_action: 'XiuGai' | 'MoRen', contentObj: Doc, matchObj: Doc = { gid }) =>
        clerk.ask(tbname, M_action, { matchObj: { _id, ...matchObj }, contentObj }).catch(() => {})
      // The verdict also comes as a number and as a list, since a check that compares only texts
      // would miss those. Then follow a company given as a filter, `$push`, `MoRen` and the
      // voucher's form.
      for (const verdict of ['2', '0', '', 0, ['2']]) await send('XiuGai', { audit: verdict, remark: '急' })
      await send('XiuGai', { audit: '2' }, { gid: { $in: [gid] } })
      await send('XiuGai', { $push: { audit: '2' }, remark: '急' })
      await send('MoRen', { audit: 0 })
      const record = { _id, supplier_fid: 'clerk', audit: '2', $push: { audit: '2' }, detail: [] }
      await world.post('setSave', { tbname, gid, saveKey: `${tbname}${audit}`, record }, clerk.token)
      // The stored remark proves that a change did get through and only its `audit` was left out.
      // It also shows that a remark alone does not reopen an answered request.
      expect(await world.stored(tbname, _id!)).toMatchObject({ audit, remark: '急' })
    }
    for (const audit of ['2', ['2'], 2]) {
      const requests = [{ gid, audit }, { gid }]
      const { ids } = await clerk.ask(tbname, 'TianJia', { contentObj: requests })
      expect((await world.stored(tbname, ids![0]!))!.audit).toBe('0')
    }
  },
)

test.each([
  ['T_salaryDetail', 'T_salary'],
  ['T_stock', 'T_stock'],
])('the database hardly grows when a user asks what follows from deleting a record of %s', async (tbname, main) => {
  const { gid, person } = foreignOffice
  // 500,000 random bytes make 1,000,000 hex digits, which can’t be packed into less than about
  // 500,000 bytes. One more stored copy would therefore break the limit below.
  const sid = await add(
    main,
    { supplier: '甲', fund_number: 1, text: randomBytes(500_000).toString('hex') },
    foreignOffice,
  )
  const _id = await add(tbname, { sid, amount: 5, fund_number: 1 }, foreignOffice)
  // Postgres does not give back the space of a rolled-back write at once, so a deletion that is
  // only tried out would show here as well.
  const size = async () => {
    const [known] = await world.db.query<{ bytes: number }>(sql`select pg_database_size(current_database()) as bytes`)
    return Number(known!.bytes)
  }
  const sizeBefore = await size()
  expect((await world.post('getUses', { tbname, matchObj: { _id, gid } }, person.token)).status).toBe(200)
  expect((await size()) - sizeBefore).toBeLessThan(500_000)
})

test('a user has to wait after about twenty deletions that wrote much before they failed', async () => {
  const { gid, person } = foreignOffice
  // The long text makes it costly to write the goods again, which happens when a deleted delivery
  // gives back its stock.
  const goods = await add(
    'T_Product',
    { name: '纸', existCount: 9, text: randomBytes(90_000).toString('hex') },
    foreignOffice,
  )
  const line = { unit: '张', unitPrice: 2, quantity: 1, productId: { _id: goods } }
  const { id } = await foreignOffice.save(
    'T_outProduct',
    foreignOffice.new({ supplier_fid: 'somebody', detail: [line] }),
  )
  await insert(world.db, 'T_outProduct', [{ _id: 'used', gid, uid: person.uid, used: 1 }])
  const erase = (...ids: string[]) => person.ask('T_outProduct', 'ShanChu', { matchObj: { _id: { $in: ids }, gid } })
  // These 26 failures write little and never meet the limit, so failing alone does not make the
  // user wait.
  for (let at = 0; at <= 25; at++) await expect(erase('used')).rejects.toThrow('已经被使用')
  // the bytes that a failed deletion has written also count for what a user may write in a day
  const sum = sql`select bytes from write_space where uid = ${person.uid}::text`
  const written = async () => (await world.db.query<{ bytes: number }>(sum))[0]!.bytes
  const bytesBefore = await written()
  // Each failure is rolled back and leaves the delivery stored, so the same `id` serves 21 times.
  // The next attempt gets 429.
  for (let at = 0; at <= 20; at++) await expect(erase(id, 'used')).rejects.toThrow('已经被使用')
  await expect(erase(id, 'used')).rejects.toThrow('429')
  // Spread over 21 failures, this is more than 95,000 bytes for each.
  expect((await written()) - bytesBefore).toBeGreaterThan(2_000_000)
})
