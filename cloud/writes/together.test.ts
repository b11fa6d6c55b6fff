/*
 * Checks on a test server what must hold between records that depend on each other, and between
 * users who work at the same time. It covers deletion of records in use, references across
 * companies, and saves that overlap. `boss` and his two companies are set up once and shared, so
 * tests leave records behind for one another. Requests go through the server, while `insert`,
 * `update` and `erase` bring the store into a state directly. Some tests are generated from
 * `references` and `places`, so they follow the tables of the app.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { lineTableAt, places } from '#app/tables.ts'
import { SEEN_FIELDS, type Doc } from '#model/request.ts'
import { NO_RIGHTS, RIGHTS_CHANGES, rightsChanged, type RightsEntry } from '#model/rights.ts'
import { Office, type Person, type World } from '#cloud/posting/testing.ts'
import { references, type Reference } from '#cloud/references.ts'
import { find, insert, lockRows, remove as erase, update } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

/**
 * These get their values only when the tests run. The tables for `test.each` are built before
 * that, so they can't contain them.
 */
let world: World, boss: Person, gid: string, other: string
beforeAll(async () => {
  world = await testServer()
  boss = await world.person('boss')
  gid = await world.foundCompany(boss, '甲公司')
  other = await world.foundCompany(boss, '乙公司')
})

const add = async (tbname: string, record: Doc) =>
  (await boss.ask(tbname, 'TianJia', { contentObj: { gid, ...record } })).id!
const uses = (tbname: string, _id: string, who = boss) =>
  world.post('getUses', { tbname, matchObj: { _id, gid } }, who.token)
const remove = (tbname: string, _id: string) => boss.ask(tbname, 'ShanChu', { matchObj: { _id, gid } })

const called = ({ tbname, field, target }: Reference) => `${target} to which ${tbname}.${field} refers`
/**
 * The description is the key, so references that read the same are tested once, with the last of
 * them. Each entry gives `test.each` the text for the title and then the reference itself.
 */
const every = [...new Map(references.map((one) => [called(one), one]))] as const

describe('deleting a record to which other records refer', () => {
  test.each(every)(
    'before deleting a record of %s, the user reads how many records refer to it, or why he can’t delete it',
    async (_, { tbname, title, field, target, among, column }) => {
      const [named] = (await insert(world.db, target, [{ gid, uid: boss.uid }])).ids as [string]
      // A column of this type can name several records. The one that matters stands second, so a
      // search that looks only at the first would miss it.
      const reference = column.type === 'selSupplierArr' ? ['other', named] : named
      // `among` is spread before the field under test, so it can't replace the reference.
      const [naming] = (await insert(world.db, tbname, [{ gid, uid: boss.uid, ...among, [field]: reference }])).ids
      const { status, body } = await uses(target, named)
      // Some references forbid the deletion and others are only counted. If the question is
      // answered with 409, the deletion itself has to fail with the same message.
      if (status === 409) {
        await expect(remove(target, named)).rejects.toThrow(body.msg)
        expect(body.msg).toMatch(/^1名|已经被使用/)
      } else expect(body.uses).toContainEqual({ title, count: 1 })
      // Erasing the naming record straight from the store, past all checks, must leave no use.
      // This shows that the answer above came from that record alone.
      await erase(world.db, tbname, { _id: naming })
      expect((await uses(target, named)).body).toEqual({ uses: [] })
    },
  )

  test('a user who may not delete a record learns nothing of the records that refer to it', async () => {
    const clerk = await world.person('clerk')
    // The clerk may change wages but not delete them.
    await world.employ(boss, gid, clerk, { T_wage: { edit: true } })
    const wage = await add('T_wage', { name: '月薪' })
    await add('T_position', { jobName: '装订', wage_fid: wage })
    expect((await uses('T_wage', wage)).body).toEqual({ uses: [{ title: '职位', count: 1 }] })
    // The clerk gets the same empty list as for a record that nobody uses, while the boss reads
    // one position.
    expect((await uses('T_wage', wage, clerk)).body).toEqual({ uses: [] })
    // The position still refers to this wage. A use that is only counted does not prevent the
    // deletion.
    await remove('T_wage', wage)
  })
})

test('a founder can’t delete a company that is in use, and reads why', async () => {
  const founder = await world.person('founder')
  const firm = await world.foundCompany(founder, '丙公司')
  const enter = (tbname: string, record: Doc) =>
    founder.ask(tbname, 'TianJia', { contentObj: { gid: firm, ...record } })
  const close = () => founder.ask('T_group', 'ShanChu', { matchObj: { _id: firm } })
  // This staff record is the founder's own. The refusal below counts one worker and not two, and
  // the company can be closed while this record still exists.
  await enter('T_staff', { name: '我', name_fid: founder.uid })
  const { id } = await enter('T_staff', { name: '小满' })
  await enter('T_attData', { attTime: 5 })
  await enter('T_Product', { name: '纸' })
  await enter('T_lendMoney', { amount: 5 })
  await expect(close()).rejects.toThrow('有1笔借款、1条考勤数据、1名员工、1种商品')
  await founder.ask('T_staff', 'ShanChu', { matchObj: { _id: id } })
  // The filter names only the company, so each request deletes all records that the firm has in
  // that table.
  for (const tbname of ['T_attData', 'T_Product', 'T_lendMoney'])
    await founder.ask(tbname, 'ShanChu', { matchObj: { gid: firm } })
  await close()
})

test('when one user deletes a position while another hires a worker for it, the server refuses one of them', async () => {
  const turns = Array.from({ length: 8 }, async (_, at) => {
    const position = await add('T_position', { jobName: `岗位${at}` })
    const staff = add('T_staff', { name: '小满', position_fid: position })
    const outcomes = await Promise.allSettled([staff, remove('T_position', position)])
    // If both succeeded, the worker would hold a position that no longer exists. Which of the two
    // is refused depends on who comes first, so the test leaves that open.
    expect(outcomes.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
  })
  await Promise.all(turns)
})

describe('a user with two companies', () => {
  test('a record of one company can’t refer to a customer, goods or a position of the other', async () => {
    // `add` puts these into the first company, while the saves below are made in the second.
    const [partner, goods, position] = await Promise.all([
      add('T_groupBook', { nickname: '松针' }),
      add('T_Product', { name: '纸' }),
      add('T_position', { jobName: '仓管' }),
    ])
    const otherOffice = new Office(world, boss, other)
    const line = { unit: '张', unitPrice: 2, quantity: 1 }
    const save = (record: Doc) => otherOffice.save('T_outProduct', otherOffice.new(record))
    await expect(save({ supplier_fid: partner, detail: [] })).rejects.toThrow('客户不属于本公司')
    // Here the goods in a line belong to the first company, and no longer the customer.
    const foreign = { supplier_fid: 'partner', detail: [{ ...line, productId: { _id: goods } }] }
    await expect(save(foreign)).rejects.toThrow('不属于本公司')
    // an older delivery that names another company's customer can still be corrected
    const [old] = (await insert(world.db, 'T_outProduct', [{ gid: other, uid: boss.uid, supplier_fid: partner }])).ids
    await otherOffice.save(
      'T_outProduct',
      otherOffice.new({ _id: old, supplier_fid: partner, remark: '急', detail: [] }),
    )
    const staff = { gid: other, name: '小满', position_fid: position }
    await expect(boss.ask('T_staff', 'TianJia', { contentObj: staff })).rejects.toThrow('职位不属于本公司')
    const { id } = await boss.ask('T_staff', 'TianJia', { contentObj: { gid: other, name: '小满' } })
    // The request names no company, and the boss has two. So the company to compare with the
    // position's has to come from the stored worker.
    const change = { matchObj: { _id: id }, contentObj: { position_fid: position } }
    await expect(boss.ask('T_staff', 'XiuGai', change)).rejects.toThrow('职位不属于本公司')
  })

  test('a user can’t delete a record of one company while he works in another, and reads why', async () => {
    const [ownOffice, otherOffice] = [new Office(world, boss, gid), new Office(world, boss, other)]
    const { id } = await ownOffice.save('T_outProduct', ownOffice.new({ supplier_fid: 'partner', detail: [] }))
    // A record that exists in another company gives an error, whereas one that is already gone
    // does not, as the end of the test shows.
    await expect(otherOffice.remove('T_outProduct', id)).rejects.toThrow('409 记录不属于本公司，没有删除')
    await ownOffice.remove('T_outProduct', id)
    // a user who deletes the record a second time gets no error
    await ownOffice.remove('T_outProduct', id)
  })
})

test('a user who changes an amount that a colleague has just changed is asked first', async () => {
  const _id = await add('T_Product', { name: '盘点', existCount: 100, unitPrice: 2, secret: 7 })
  // The test posts directly because it has to read the status and the body of refusals too.
  const change = (contentObj: Doc, seen?: Doc) =>
    world.post(
      'ZSGC',
      {
        tbname: 'T_Product',
        M_action: 'XiuGai',
        matchObj: { _id, gid },
        contentObj: { ...contentObj, ...(seen && { [SEEN_FIELDS]: seen }) },
      },
      boss.token,
    )
  // The form sends the seen amount as text. It still counts as equal to the stored number 100.
  expect((await change({ existCount: 95 }, { existCount: '100' })).status).toBe(200)
  expect(await change({ existCount: 98 }, { existCount: 100 })).toMatchObject({
    status: 409,
    body: { msg: '存量已由100变为95，请核对', agree: ['95'] },
  })
  // The refused 98 has left no trace in the record.
  expect((await world.stored('T_Product', _id))!.existCount).toBe(95)
  // a change whose answer got lost is sent again
  expect((await change({ existCount: '95' }, { existCount: 100 })).status).toBe(200)
  // the refusal tells the stored values of the amounts that the user has seen, but not of `secret`, which is no amount
  expect(await change({ existCount: 98 }, { secret: 0, unitPrice: 2, existCount: '' })).toMatchObject({
    body: { msg: '存量已由0变为95，请核对', agree: ['2', '95'] },
  })
  // The user has now seen 95, so the same change goes through.
  expect((await change({ existCount: 98 }, { existCount: 95 })).status).toBe(200)
  // The seen values travel inside `contentObj` beside the real changes, so they must be taken out
  // before the record is stored.
  expect(await world.stored('T_Product', _id)).not.toHaveProperty(SEEN_FIELDS)
})

test('when two users change a position at the same time, the changes of both are stored', async () => {
  const entry = (tbname: string, more = {}): RightsEntry => ({
    tbname,
    permission: { ...NO_RIGHTS, look: true, ...more },
  })
  const before = [entry('T_staff', { del: true }), entry(''), entry('T_wage')]
  const _id = await add('T_position', { jobName: '会计', permission: before })
  const save = (after: RightsEntry[]) => {
    // Both saves compare with the same `before`, like two forms opened at the same moment. The
    // first takes `del` from T_staff and drops T_wage, and the second adds T_work. Since only
    // differences are sent, the second save brings back neither `del` nor T_wage, though its form
    // still holds both.
    const contentObj = { [RIGHTS_CHANGES]: rightsChanged(before, after) }
    return boss.ask('T_position', 'XiuGai', { matchObj: { _id, gid }, contentObj })
  }
  await save([entry('T_staff'), entry('')])
  // the form sends several rows without a table, which share one entry
  await save([...before, entry(''), entry('T_work')])
  const { permission } = (await world.stored('T_position', _id))!
  expect(permission).toEqual([entry(''), entry('T_staff'), entry('T_work')])
})

const LISTS = ['array', 'file', 'checkGroup', 'selSupplierArr']
/** All columns that hold a list, in tables without lines. Shared links are left out: users can't change them. */
const lists = places
  .filter(({ route, data }) => data.tbname && !lineTableAt(route) && data.rights !== 'administrator')
  .flatMap(({ data: { tbname, mainID = 'gid', tb_options } }) =>
    (tb_options?.columns ?? [])
      .filter(({ type }) => LISTS.includes(type))
      .map(({ id, type }) => ({ name: `${tbname.trim()}.${id}`, tbname: tbname.trim(), mainID, id, type })),
  )
  .filter(({ name, tbname }, at, all) => tbname !== 'T_share' && all.findIndex((one) => one.name === name) === at)

test.each(lists)(
  'when two users change $name at the same time, the changes of both are stored',
  async ({ tbname, mainID, id, type }) => {
    const isPicked = type === 'selSupplierArr'
    // 'abc' becomes the text 'a,b,c' for picked records, and otherwise three entries named a, b
    // and c.
    const valueOf = (names: string) => (isPicked ? [...names].join() : [...names].map((name) => ({ name, path: '' })))
    // A table whose `mainID` is not 'gid' gets an empty company here. The save below then matches
    // on `record[mainID]` instead.
    const record = { gid: mainID === 'gid' ? gid : '', uid: boss.uid, [id]: valueOf('abc') }
    // the boss can only change his own company, so the test does not insert another
    const _id = tbname === 'T_group' ? gid : (await insert(world.db, tbname, [record])).ids[0]!
    // The company existed before this test, so its list must first be set to the common start. For
    // an inserted record this writes the same value again.
    await update(world.db, tbname, { _id }, { [id]: valueOf('abc') })
    const save = (names: string) => {
      // The list from which the user started goes along. Without it, nobody could tell an entry he
      // removed from one that a colleague has added since.
      const contentObj = { [id]: valueOf(names), [SEEN_FIELDS]: { [id]: valueOf('abc') } }
      return boss.ask(tbname, 'XiuGai', { matchObj: { _id, [mainID]: record[mainID] }, contentObj })
    }
    await Promise.all([save('abd'), save('bce')])
    const list = (await world.stored(tbname, _id))![id]
    const names: string[] = isPicked ? list.split(',') : list.map(({ name }: Doc) => name)
    // The first save drops c and adds d, the second drops a and adds e, so only b is left of the
    // start. The order depends on which save comes first, hence the sorting.
    expect(names.sort()).toEqual(['b', 'd', 'e'])
  },
)

test('when one shareholder puts in more, or leaves, the shares of all are right', async () => {
  const hold = (supplier: string, fund_number: unknown, ratio = '') =>
    add('T_stock', { gid: other, supplier, fund_number, dividend_number: 0, investment_ratio: ratio })
  // The second holding comes with a false share of '0.9' and its amount as text. Both must not
  // matter: 30 of 100 gives '0.3000'.
  const [first, second] = [await hold('甲', 50), await hold('乙', '30', '0.9'), await hold('丙', 20)]
  const shares = async () => {
    const holdings = await find(world.db, 'T_stock', { gid: other })
    return Object.fromEntries(holdings.map((one) => [one.supplier, one.investment_ratio]))
  }
  expect(await shares()).toEqual({ 甲: '0.5000', 乙: '0.3000', 丙: '0.2000' })
  await boss.ask('T_stock', 'XiuGai', { matchObj: { _id: first }, contentObj: { fund_number: 150 } })
  // The total is now 150 + 30 + 20 = 200, so the two who changed nothing get smaller shares.
  expect(await shares()).toEqual({ 甲: '0.7500', 乙: '0.1500', 丙: '0.1000' })
  await boss.ask('T_stock', 'ShanChu', { matchObj: { _id: second, gid: other } })
  // Of the remaining 170, 150 gives 0.8824 and 20 gives 0.1176.
  expect(await shares()).toEqual({ 甲: '0.8824', 丙: '0.1176' })
  const all = await find(world.db, 'T_stock', { gid: other })
  const change = ({ _id }: Doc) => boss.ask('T_stock', 'XiuGai', { matchObj: { _id }, contentObj: { fund_number: 40 } })
  // Six changes run at once, three for each of the two holdings, and each may also rewrite the
  // other's share. `Promise.all` fails if any of them is refused, for example because two wait for
  // each other.
  await Promise.all([...all, ...all, ...all].map(change))
  expect(await shares()).toEqual({ 甲: '0.5000', 丙: '0.5000' })
})

test('a line that is added during a save of its delivery comes behind the saved lines', async () => {
  const sid = await add('T_outProduct', {})
  let saved = 0
  // The promise below replaces this at once with its `resolve`, before the transaction can call
  // it.
  let begun = () => {}
  const underWay = new Promise<void>((resolve) => (begun = resolve))
  const saving = world.db.transaction(async (tx) => {
    await lockRows(tx, 'T_outProduct', [sid])
    begun()
    // The pause keeps the delivery locked long enough for the new line to arrive in the meantime.
    await new Promise((resolve) => setTimeout(resolve, 100))
    // The time is taken while the lock is still held, so it is a lower bound for whatever had to
    // wait.
    saved = Date.now()
  })
  // Without this wait, the line could be added before the delivery is locked, and the test would
  // prove nothing.
  await underWay
  const [line] = await Promise.all([add('T_outDetail', { sid, name: '运费', amount: 4 }), saving])
  // A date taken when the request arrived would be about 100 ms too early. So the line must get
  // its date after it has waited for the delivery.
  expect((await world.stored('T_outDetail', line))!.register_date).toBeGreaterThanOrEqual(saved)
})
