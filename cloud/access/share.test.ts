/*
 * Checks which records and fields a visitor gets through a share link, and which requests the
 * server refuses. One server and its database are set up once and serve all the tests here, so
 * records and links that one test adds are still there for the next. A link is made by the founder
 * of a company, or written straight into the database, and then read back by HTTP requests that
 * carry its id in a header. The expectations cover both sides: what the link has to open, and what
 * must stay out of the reply. One test turns the shared clock forward and has to turn it back
 * before it ends.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { placeOf, places } from '#app/tables.ts'
import { now, turnClock } from '#model/clock.ts'
import type { Datar } from '#model/request.ts'
import type { Column, TableData } from '#model/table.ts'
import { insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

type World = Awaited<ReturnType<typeof testServer>>

let world: World
let boss: Awaited<ReturnType<World['person']>>
let firm: string
const DAY = 24 * 3600_000

// Two deliveries are stored, each with a line of its own, but the tests share only the first. The
// second delivery leads to `ink`, so a link that opened too much would show `other`, `other line`
// or `ink` besides the expected records.
beforeAll(async () => {
  world = await testServer()
  boss = await world.person('boss')
  firm = await world.foundCompany(boss, '甲公司')
  // Lines and goods are found by a link only if their `gid` is that of the share, so every record
  // here needs it. The `register_ip` is there to prove that visitors do not get it.
  const own = { gid: firm, uid: boss.uid, register_ip: '10.0.0.1' }
  await insert(world.db, 'T_Product', [
    { _id: 'tea', name: '茶', brand: '绿', buyPrice: 3, existCount: 7, ...own },
    { _id: 'ink', name: '墨', ...own },
  ])
  await insert(world.db, 'T_outProduct', [
    { _id: 'shared', supplier: '张三', ...own },
    { _id: 'other', supplier: '李四', ...own },
  ])
  await insert(world.db, 'T_outDetail', [
    { _id: 'line', sid: 'shared', productId: 'tea', quantity: 2, unitPrice: 12, ...own },
    { _id: 'other line', sid: 'other', productId: 'ink', ...own },
  ])
})

/**
 * Rejects when the server refuses the new link, which the tests of refused links rely on. `more`
 * is spread last, so it can add fields such as `rows` or `endDate`.
 */
const share = async (tbname: string, dataIds: string[], more = {}) =>
  (await boss.ask('T_share', 'TianJia', { contentObj: { tbname, dataIds, gid: firm, ...more } })).id!

/**
 * Returns the rows on status 200 and otherwise the bare status number. An empty list therefore
 * means that the request was allowed but found nothing, while 401 means that it was refused.
 * Without `token` the request comes from somebody who is not signed in.
 */
async function visit(_id: string, tbname: string, rest: Partial<Datar> = {}, token = '') {
  const headers = { 'x-share': _id, ...(token && { authorization: `Bearer ${token}` }) }
  const payload = { tbname, M_action: 'ChaXun', ...rest }
  const reply = await world.server.inject({ method: 'POST', url: '/fn/ZSGC', headers, payload })
  return reply.statusCode === 200 ? reply.json().data.data : reply.statusCode
}

const idsIn = (rows: { _id: string }[]) => rows.map(({ _id }) => _id)

describe('a share link', () => {
  test('a share link shows the record, its lines, and the cards of the goods on them', async () => {
    const link = await share('T_outProduct', ['shared'])
    expect(await visit(link, 'T_outProduct')).toMatchObject([{ _id: 'shared', supplier: '张三' }])
    for (const tbname of ['T_outProduct', 'T_outDetail', 'T_share'])
      expect((await visit(link, tbname))[0]).not.toHaveProperty('register_ip')
    expect(await visit(link, 'T_outDetail')).toMatchObject([{ _id: 'line', quantity: 2 }])
    // The comparison is exact: `buyPrice` and `existCount` are stored with the tea and must be
    // missing here.
    expect(await visit(link, 'T_Product')).toEqual([{ _id: 'tea', name: '茶', brand: '绿' }])
    // The tea does cost 3, yet the filter finds nothing. If hidden fields could be used in
    // filters, a visitor could find out the price by trying numbers.
    expect(await visit(link, 'T_Product', { matchObj: { buyPrice: 3 } })).toEqual([])
    expect(idsIn(await visit(link, 'T_share'))).toEqual([link])
    // The link does not lead to this table, so the table's own rule for visitors decides. A link
    // adds to what a visitor may read and takes nothing away.
    expect(idsIn(await visit(link, 'T_config'))).toContain('routs')
  })

  test('if a colleague has deleted one of the records that a user shares, the user gets no link, and reads why', async () => {
    await expect(share('T_outProduct', ['shared', 'deleted'])).rejects.toThrow('有数据已被删除')
  })

  test('a link to piece work also shows the goods of the delivery for which it was done', async () => {
    const own = { gid: firm, uid: boss.uid }
    await insert(world.db, 'T_work', [{ _id: 'work', ...own }])
    // The `productId` of this line names a delivery line, not goods. The link thus reaches the
    // goods in two steps: `work line` leads to `line`, and `line` leads to `tea`.
    await insert(world.db, 'T_workDetail', [{ _id: 'work line', sid: 'work', productId: 'line', ...own }])
    const link = await share('T_work', ['work'])
    // the lines come without their price, from which a visitor could reckon what the work is paid
    expect(await visit(link, 'T_outDetail')).toEqual([{ _id: 'line', productId: 'tea', quantity: 2 }])
    expect(idsIn(await visit(link, 'T_Product'))).toEqual(['tea'])
    // Only references to cards are followed, not the `sid` of a delivery line, so the delivery
    // itself stays closed.
    expect(await visit(link, 'T_outProduct')).toEqual([])
  })

  test('a share link shows nothing of tables to which its record does not lead, and lets no visitor write', async () => {
    const link = await share('T_outProduct', ['shared'])
    for (const tbname of ['T_groupBook', 'T_staff', 'T_group', 'T_print', 'T_message', 'T_inProduct'])
      expect(await visit(link, tbname)).toEqual([])
    const matchObj = { _id: 'shared' }
    // The link's id does not sign anybody in, so a write without a token gets 401 even on the
    // shared record.
    expect(await visit(link, 'T_outProduct', { M_action: 'XiuGai', matchObj, contentObj: { supplier: '' } })).toBe(401)
    expect(await visit(link, 'T_outProduct', { M_action: 'ShanChu', matchObj })).toBe(401)
    expect(await visit(link, 'T_share', { M_action: 'TianJia', contentObj: { tbname: 'T_outProduct' } })).toBe(401)
  })

  test('a signed-in stranger sees by a share link as much as a visitor, besides his own records', async () => {
    const stranger = await world.person('stranger')
    const link = await share('T_outProduct', ['shared'])
    await stranger.ask('T_address', 'TianJia', { contentObj: { name: '家' } })
    expect(idsIn(await visit(link, 'T_outProduct', {}, stranger.token))).toEqual(['shared'])
    // The link does not open addresses, so the stranger's own rights apply and he finds the one
    // that he has just added.
    expect(await visit(link, 'T_address', {}, stranger.token)).toHaveLength(1)
    // a user who sees a record only by a link can't share it himself
    const headers = { 'x-share': link, authorization: `Bearer ${stranger.token}` }
    const contentObj = { tbname: 'T_outProduct', dataIds: ['shared'], gid: firm }
    const payload = { tbname: 'T_share', M_action: 'TianJia', contentObj }
    const reply = await world.server.inject({ method: 'POST', url: '/fn/ZSGC', headers, payload })
    // He is signed in, so the refusal is 403 and not 401: the header with the link gives him no
    // right to pass the record on.
    expect(reply.statusCode).toBe(403)
  })

  test('a share link shows its records for a week, whatever end the phone asked for, and nothing afterwards', async () => {
    const link = await share('T_outProduct', ['shared'], { endDate: now() + 365 * DAY })
    turnClock(now() + 6.9 * DAY)
    expect(await visit(link, 'T_outProduct')).toHaveLength(1)
    // `now()` already includes the first turn, so the clock now stands 6.9 + 0.2 = 7.1 days after
    // the link was made, just past the week. The share itself disappears too, because it is read
    // with the same condition on `endDate`.
    turnClock(now() + 0.2 * DAY)
    for (const tbname of ['T_share', 'T_outProduct', 'T_outDetail', 'T_Product'])
      expect(await visit(link, tbname)).toEqual([])
    turnClock()
  })

  test('a share link to a company hides its balance, and a link to a user hides his password, phone number and birthday', async () => {
    const link = await share('T_group', [firm])
    const [company] = await visit(link, 'T_group')
    expect(company).toMatchObject({ _id: firm, groupname: '甲公司' })
    expect(company).not.toHaveProperty('balanceAccount')
    // The link is made with the company's `gid`, although a user is a personal record. Such
    // records are looked up without the company.
    const [person] = await visit(await share('uni-id-users', [boss.uid]), 'uni-id-users')
    expect(person).toMatchObject({ nickname: 'boss' })
    // visitors with the trial account can share any user, so a link to a user shows only his card
    for (const hidden of ['password', 'telphone', 'username', 'birthday']) expect(person).not.toHaveProperty(hidden)
  })

  // The first field of each record must be one that the card shows, because the test expects its
  // value in the reply. The other fields are there to be hidden.
  test.each([
    [
      'T_staff',
      { name: '小满', telphone: '130', selfCertify: [{ certifyNmu: '110' }], payAccount: [{ account: '62' }] },
    ],
    ['T_groupBook', { nickname: '云朵', payAccount: [{ account: '62' }], balanceAccount: '5.0' }],
  ])('a link to records of %s shows only what their cards say', async (tbname, record) => {
    const { id } = await boss.ask(tbname, 'TianJia', { contentObj: { gid: firm, ...record } })
    const link = await share(tbname, [id!])
    const [person] = await visit(link, tbname)
    const card = placeOf(tbname)!.data.tb_options!.listMode.map(({ colname }) => colname)
    expect(Object.keys(person).filter((field) => field !== '_id' && !card.includes(field))).toEqual([])
    expect(Object.values(person)).toContain(Object.values(record)[0])
    // The record does hold the account 62, so an empty reply shows that filters on a path inside a
    // hidden field find nothing either.
    expect(await visit(link, tbname, { matchObj: { 'payAccount.account': '62' } })).toEqual([])
  })

  test('a share link shows the sums that the user has shared, but not the records of which they are made', async () => {
    const rows = [{ _id: 'shared', supplier: '张三', dueAmount: 5 }]
    const link = await share('T_outProduct', ['shared'], { rows })
    expect((await visit(link, 'T_share'))[0].rows).toEqual(rows)
    // A share with `rows` opens no records, although its `dataIds` name an existing delivery.
    expect(await visit(link, 'T_outProduct')).toEqual([])
    const wages = await share('T_work', ['shared'], { rows })
    // The same rows lose `dueAmount` when they are shared as piece work, but keep it as
    // deliveries: the table named in the share decides.
    expect((await visit(wages, 'T_share'))[0].rows).toEqual([{ _id: 'shared', supplier: '张三' }])
  })
})

/** Recognises columns that strangers must not see: purchase prices, wages, identity numbers, accounts, passwords. */
const isSecret = ({ tb_options }: TableData, { title, type }: Column) =>
  /采购价|进价|成本|薪|工资|工价|应发|身份|账号|密码|令牌/.test(title) ||
  (/待遇|工资|结算|记工/.test(tb_options!.tbname) &&
    ['number', 'digit'].includes(type) &&
    !/天数|数量|试用期/.test(title))

/** A résumé says what its writer wants to earn. */
const notSecret = ['T_resume.salary']

// Tries a link to each table against every table that has a secret column, so that a leak through
// lines or cards is found as well as a direct one.
test('no link shows purchase prices, wages, identity numbers, bank accounts or passwords', async () => {
  const tables = places.filter(({ data }) => data.tb_options && data.tbname && data.tbname !== 'T_share')
  const names = [...new Set(tables.map(({ data }) => data.tbname.trim()))].filter((one) =>
    world.db.collections.has(one),
  )
  // Several places may describe the same table with different titles. The columns of all of them
  // count, each judged by the title it has there.
  const columnsOf = (tbname: string) =>
    tables
      .filter(({ data }) => data.tbname.trim() === tbname)
      .flatMap(({ data }) => data.tb_options!.columns.map((column) => ({ column, isSecret: isSecret(data, column) })))
  // all records have the id `one` and refer to it, so that any link could lead to all. `basis` holds a salary
  const ties = { basis: { salary: 9000 }, _id: 'one', sid: 'one', productId: 'one', gid: firm, uid: boss.uid }
  for (const tbname of names) {
    // Every column gets a text, for example `buyPrice of it`, so no field is missing merely
    // because it was never filled. `ties` is spread last and replaces columns with the same name.
    const fields = columnsOf(tbname).map(({ column }) => [column.id, `${column.id} of it`])
    await insert(world.db, tbname, [{ ...Object.fromEntries(fields), ...ties }])
  }
  const guarded = names.filter((tbname) => columnsOf(tbname).some((one) => one.isSecret))
  const leaks: string[] = []
  for (const tbname of names) {
    const link = `to-${tbname}`
    const share = { tbname, dataIds: ['one'], gid: firm, endDate: now() + DAY }
    // Written straight into the database, because the server would refuse links to some of these
    // tables. `endDate` must lie ahead, or the link would open nothing.
    await insert(world.db, 'T_share', [{ _id: link, ...share }])
    // Without this check a link that opens nothing would pass as one without leaks.
    expect(await visit(link, tbname, { matchObj: { _id: 'one' } }), tbname).toHaveLength(1)
    for (const other of guarded) {
      // A table that the link does not open gives an empty list, and so an empty record without
      // secrets. A refused request would return a number, which cannot be unpacked, and the test
      // would fail.
      const [record = {}] = await visit(link, other, { matchObj: { _id: 'one' } })
      const secrets = columnsOf(other).filter((one) => one.isSecret && one.column.id in record)
      leaks.push(...secrets.map(({ column }) => `${link}: ${other}.${column.id}`))
      // No column describes `basis`, so the search through the columns would miss it.
      if ('basis' in record) leaks.push(`${link}: ${other}.basis`)
    }
  }
  // Leaks are collected first, so a failure lists all of them at once. An exception matches the
  // end of an entry and so holds for links from any table.
  expect(leaks.filter((leak) => !notSecret.some((one) => leak.endsWith(one)))).toEqual([])
})

describe('refused links', () => {
  // One record that cannot be shared refuses the whole link: `shared` alone would be accepted, but
  // not together with `missing`. The status is looked for in the text of the error.
  test.each([
    ['to records that its maker may not see', 'T_outProduct', ['shared', 'missing'], '403'],
    ['without records', 'T_outProduct', [], '400'],
    ['to a table that only the server uses', 'codes', ['x'], '400'],
  ])('a link %s is refused', async (_, tbname, dataIds, status) => {
    await expect(share(tbname, dataIds)).rejects.toThrow(status)
  })

  test('a user can delete his link, but can’t make it lead to other records', async () => {
    const _id = await share('T_outProduct', ['shared'])
    const change = { matchObj: { _id, uid: boss.uid }, contentObj: { dataIds: ['other'] } }
    await expect(boss.ask('T_share', 'XiuGai', change)).rejects.toThrow('403')
    // a user whose save got no answer may correct his record, but not if it is a link
    const contentObj = { tbname: 'T_outProduct', dataIds: ['shared'], gid: firm }
    // The key of the save stands both beside the content and in `form_key`, and the later change
    // repeats it in `form_corrects`. `share` sends no such key, so this link is posted directly.
    const made = {
      tbname: 'T_share',
      M_action: 'TianJia',
      saveKey: 'a link',
      contentObj: { ...contentObj, form_key: 'a link' },
    }
    const { id } = (await world.post('ZSGC', made, boss.token)).body.data
    const later = { endDate: now() + 365 * DAY, dataIds: ['other'], form_corrects: ['a link'] }
    const correction = { matchObj: { _id: id }, contentObj: later }
    await expect(boss.ask('T_share', 'XiuGai', correction)).rejects.toThrow('403')
    await boss.ask('T_share', 'ShanChu', { matchObj: { _id } })
    expect(await visit(_id, 'T_outProduct')).toEqual([])
  })
})
