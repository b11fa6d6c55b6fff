/*
 * Sends requests of several users to one test server and checks what each of them may read, add,
 * change and delete. `beforeAll` makes the server, three people and two companies, and the tests
 * share these and the database: records of earlier tests stay, so a test that compares whole lists
 * needs a new person or a narrow filter. Data gets in by `ask`, which goes through the access
 * rules, or by `insert` and `update`, which write to the store directly. Many tests then read the
 * record with `world.stored`, because a reply alone doesn't prove what was stored.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { lineTableAt, places } from '#app/tables.ts'
import { DAY, now, turnClock } from '#model/clock.ts'
import { defaultHelp } from '#model/help.ts'
import { decidersOf, isId } from '#model/rights.ts'
import { ensureAccounts } from '#cloud/start/accounts.ts'
import { allCollections } from '#cloud/start/collections.ts'
import { openSession } from '#cloud/account/session.ts'
import { createServer } from '#cloud/server.ts'
import { find, insert, update } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { policyOf } from './index.ts'

type World = Awaited<ReturnType<typeof testServer>>
type Person = Awaited<ReturnType<World['person']>>

/**
 * These stay undefined until `beforeAll` has run. The tables of `test.each` are built earlier,
 * while the file loads, so they must wrap such values in functions.
 */
let world: World
let boss: Person, clerk: Person, stranger: Person
let firm: string, other: string

beforeAll(async () => {
  // The next line needs its leading semicolon: without it, the bracket would be read as an index
  // into the result of `testServer()`.
  world = await testServer()
  ;[boss, clerk, stranger] = [await world.person('boss'), await world.person('clerk'), await world.person('stranger')]
  ;[firm, other] = [await world.foundCompany(boss, '甲公司'), await world.foundCompany(stranger, '乙公司')]
})
// the clock stands still during each test, so that a slow request changes no time that is compared
beforeEach(() => turnClock(Date.now()))
afterEach(() => turnClock())

/**
 * Gives the ids alone, which is enough to tell whether a record is visible. A refused request has
 * no empty list as its result: the promise rejects.
 */
const rowsOf = async (who: Person, tbname: string, matchObj = {}) =>
  (await who.ask(tbname, 'ChaXun', { matchObj })).data!.map((row) => row._id)

/**
 * Worked out while the file loads, since `test.each` needs the names before any test starts. A
 * collection that gets a policy joins the tests below without a change here.
 */
const requestTables = allCollections()
  .map((one) => (typeof one === 'string' ? one : one.name))
  .filter((name) => {
    try {
      return policyOf(name)
    } catch {
      return false // a collection of the server's own, which no request can name
    }
  })

/**
 * Strangers may find records in these tables. The list lifts only the checks on reading: the tests
 * still expect that a stranger changes nothing in them.
 */
const readByAll = [
  'uni-id-users',
  'T_group',
  'T_edition',
  'T_update',
  'T_vesko',
  'T_helpInfo',
  'T_config',
  'TableRemark',
  'T_native',
]

describe('records of another company', () => {
  // The record goes into the store directly, then the stranger tries each filter with reading,
  // changing, deleting and `MoRen`. At the end the stored record must equal the one from before.
  test.each(requestTables)('a stranger sees and changes no record of another company in %s', async (tbname) => {
    // Rules look for the owner in different fields, such as `uid`, `name_fid` or `sendUsid`. The
    // boss stands in all of them, so the same record suits every table.
    const mine = { uid: boss.uid, gid: firm, sid: '', telphone: '1', name_fid: boss.uid, sendUsid: boss.uid }
    const [_id] = (await insert(world.db, tbname, [{ ...mine, receiptUsid: boss.uid, tbname: 'T_x', a: 1 }])).ids as [
      string,
    ]
    // Taken from the store and not from the values above, so that whatever `insert` adds is part
    // of the comparison.
    const before = await world.stored(tbname, _id)
    // The `$or` mixes the foreign id with the stranger's own company: a rule that is content to
    // find an allowed company somewhere in the filter would let the foreign record through. The
    // empty filter tests that the server narrows a search by itself.
    const filters = [
      { _id },
      { gid: firm },
      { uid: boss.uid },
      { _id: { $in: [_id] } },
      { $or: [{ _id }, { gid: other }] },
      {},
    ]
    for (const matchObj of filters) {
      const seen = await rowsOf(stranger, tbname, matchObj)
      if (!readByAll.includes(tbname)) expect(seen).not.toContain(_id)
      // The table may refuse the request or answer that it changed nothing. Both are fine here, so
      // the refusal is swallowed and the comparison after the loop decides.
      await stranger
        .ask(tbname, 'XiuGai', { matchObj, contentObj: { a: 2, uid: stranger.uid, gid: other } })
        .catch(() => {})
      await stranger.ask(tbname, 'ShanChu', { matchObj }).catch(() => {})
      // The company comes before the spread, so a filter without `gid` still names the firm: the
      // empty filter becomes one for all records of the firm.
      await stranger
        .ask(tbname, 'MoRen', { matchObj: { gid: firm, ...matchObj }, contentObj: { a: 0 } })
        .catch(() => {})
    }
    // If any of the attempts had worked, `a` would be 2 or 0 instead of 1, or the record would be
    // gone.
    expect(await world.stored(tbname, _id)).toEqual(before)
    // Claims the boss as owner, his firm as company and an id of the stranger's choice.
    const forged = { ...mine, _id: 'chosen', a: 3 }
    // Tables that refuse the record give no id, and the check of the owner is then skipped.
    const { id } = await stranger.ask(tbname, 'TianJia', { contentObj: forged }).catch(() => ({ id: undefined }))
    // Help texts are left out because all users share one record for each table, so it has no
    // owner in this sense.
    const added = id && tbname !== 'T_helpInfo' ? await world.stored(tbname, id) : undefined
    // A table that accepts the record has to replace the claimed owner by the sender, and to empty
    // the claimed company.
    if (added) expect(added).toMatchObject({ uid: stranger.uid, gid: '' })
    expect(await world.stored(tbname, 'chosen')).toBeUndefined()
  })

  // Two kinds of answer are expected. Changing and deleting act as if nothing had matched, and
  // adding is refused with 403, also when the company is wrapped in a list or is absent.
  test('a stranger can’t add, change, delete or read the departments of another company', async () => {
    const { id } = await boss.ask('T_structure', 'TianJia', { contentObj: { gid: firm } })
    const change = { contentObj: { structureName: '别人' } }
    expect(await stranger.ask('T_structure', 'XiuGai', { matchObj: { _id: id }, ...change })).toEqual({ updated: 0 })
    expect(await stranger.ask('T_structure', 'ShanChu', { matchObj: { _id: id } })).toEqual({})
    await expect(stranger.ask('T_structure', 'TianJia', { contentObj: { gid: firm } })).rejects.toThrow('403')
    await expect(stranger.ask('T_structure', 'TianJia', { contentObj: { gid: [firm] } })).rejects.toThrow('403')
    await expect(stranger.ask('T_structure', 'TianJia', { contentObj: { structureName: '无主' } })).rejects.toThrow(
      '403',
    )
    expect((await stranger.ask('T_structure', 'ChaXun', { matchObj: { gid: firm } })).data).toEqual([])
  })

  // The stranger's delivery line is his own, but its `productId` is the id of the boss's goods.
  // The line itself must come back, and the joined list `quote` must be empty.
  test('a stranger sees no record of another company through a join, not even from a record of his own that names it', async () => {
    const { id: goods } = await boss.ask('T_Product', 'TianJia', { contentObj: { gid: firm, name: '秘方' } })
    await stranger.ask('T_outDetail', 'TianJia', { contentObj: { gid: other, productId: goods } })
    const lookupObj = { from: 'T_Product', localField: 'productId', foreignField: '_id', as: 'quote' }
    const { data } = await stranger.ask('T_outDetail', 'ChaXun', { matchObj: { gid: other }, lookupObj })
    expect(data).toHaveLength(1)
    expect(data![0]!.quote).toEqual([])
  })
})

// Each guess is sent twice, once with the value that is stored and once with a wrong one. If the
// two replies differed in any way, the sender could find out stored values by trying.
test('a user who may not write learns nothing by trying', async () => {
  const powerless = await world.person('powerless')
  const books = ['T_outProduct', 'T_outDetail', 'T_Product', 'T_groupBook']
  await world.employ(boss, firm, powerless, Object.fromEntries(books.map((tbname) => [tbname, { look: false }])))
  // Gives the record the fields of a voucher line already in use. Together with the changed
  // amounts below, 4 instead of 3 and 6 instead of 5, this also reaches code that looks at the
  // stored state before it answers.
  const state = { used: 1, oldQuantity: 3, quantity: 3, dueAmount: 5, sid: 'voucher', productId: 'goods' }
  const contentObj = { quantity: 4, dueAmount: 6, remark: '改' }
  for (const tbname of requestTables) {
    const [_id] = (await insert(world.db, tbname, [{ gid: firm, uid: 'somebody', remark: '底价', ...state }])).ids
    // Each entry holds a field, its right value and a wrong one. Where everybody may read the
    // records, their ids are no secret, so that guess is left out.
    const guesses = [['remark', '底价', '猜'], ...(readByAll.includes(tbname) ? [] : [['_id', _id, 'none']])]
    // The senders are a visitor without a session, a user of another company, and, for the four
    // tables of `books`, a worker of the firm who may not look at them.
    for (const { token } of [{ token: '' }, stranger, ...(books.includes(tbname) ? [powerless] : [])])
      for (const M_action of ['XiuGai', 'ShanChu', 'MoRen'])
        for (const [field, ...values] of guesses) {
          const attempt = (value: unknown) =>
            world.post('ZSGC', { tbname, M_action, matchObj: { gid: firm, [field!]: value }, contentObj }, token)
          const replies = await Promise.all(values.map(attempt))
          // A reply may hold a time in milliseconds, which has 13 digits. Such numbers become the
          // same word, so that two replies don't differ by the moment alone.
          const [right, wrong] = replies.map((reply) => JSON.stringify(reply).replace(/\d{13}/g, 'now'))
          // The second argument puts the action and the table into the failure message, which
          // would otherwise not tell which round of the loops has failed.
          expect(right, `${M_action} ${tbname}`).toBe(wrong)
        }
  }
})

describe('rights by a position', () => {
  const all = { look: true, add: true, edit: true, del: true }

  // The expected text lists the rights in a fixed order: 查 to look, 增 to add, 改 to edit and 删 to
  // delete. A position without an entry for T_structure still gives 查, and only `look: false`
  // takes it away.
  test.each([
    ['T_structure', {}, '查'],
    ['T_structure', { T_structure: { look: true } }, '查'],
    ['T_structure', { T_structure: { add: true } }, '查增'],
    ['T_structure', { T_structure: { edit: true } }, '查改'],
    ['T_structure', { T_structure: { del: true } }, '查删'],
    ['T_structure', { T_structure: { look: false } }, ''],
    ['T_structure', { T_staff: all }, '查'],
    // all members may add, change and delete colours
    ['T_color', {}, '查增改删'],
    // lines have the rights of the records that they belong to, whatever the position says of the line table
    ['T_outDetail', { T_outProduct: all }, '查增改删'],
    ['T_outDetail', { T_outDetail: all }, '查'],
    // receipts and payments keep their lines in one table
    ['T_inMoneyDetail', { T_inMoney: all }, '查'],
    ['T_inMoneyDetail', { T_inMoney: all, T_outMoney: all }, '查增改删'],
  ])('on %s a position with %j gives the rights “%s”', async (tbname, rights, expected) => {
    // The same table occurs in several cases, so the random part keeps their names apart.
    const who = await world.person(`${tbname}${Math.random()}`)
    await world.employ(boss, firm, who, rights)
    const { id } = await boss.ask(tbname, 'TianJia', { contentObj: { gid: firm } })
    const matchObj = { _id: id, gid: firm }
    // Gives the character if the request is answered, and an empty text if it is refused. An
    // answer that changed no record counts as allowed too, so this shows what is refused and not
    // what took effect.
    const may = async (name: string, work: Promise<unknown>) =>
      work.then(
        () => name,
        () => '',
      )
    // Looking is judged by the rows and not by a refusal, since a user who may not look gets an
    // empty list.
    const looks = (await rowsOf(who, tbname, matchObj)).length ? '查' : ''
    const adds = await may('增', who.ask(tbname, 'TianJia', { contentObj: { gid: firm } }))
    const edits = await may('改', who.ask(tbname, 'XiuGai', { matchObj, contentObj: { remark: '改' } }))
    // Deleting comes last because the requests before it use the same record.
    const removes = await may('删', who.ask(tbname, 'ShanChu', { matchObj }))
    // A position that may look and edit, for example, gives 查, an empty text, 改 and an empty text,
    // which together make 查改.
    expect(looks + adds + edits + removes).toBe(expected)
  })

  // Lines of receipts and payments lie in T_inMoneyDetail. What decides is the voucher that `sid`
  // names: the cashier may handle lines of the receipt, and gets 403 when he adds one to the
  // payment.
  test('a cashier who may see receipts sees their lines, and not those of payments in the same table', async () => {
    const who = await world.person('cashier')
    await world.employ(boss, firm, who, { T_inMoney: all, T_outMoney: { look: false } })
    const add = async (by: Person, tbname: string, record: object) =>
      (await by.ask(tbname, 'TianJia', { contentObj: { gid: firm, ...record } })).id!
    const [receipt, payment] = [await add(boss, 'T_inMoney', {}), await add(boss, 'T_outMoney', {})]
    const own = await add(boss, 'T_inMoneyDetail', { sid: receipt })
    const foreign = await add(boss, 'T_inMoneyDetail', { sid: payment })
    const added = await add(who, 'T_inMoneyDetail', { sid: receipt })
    await expect(add(who, 'T_inMoneyDetail', { sid: payment })).rejects.toThrow('403')

    // Both lists are sorted because the order doesn't matter here. The exact comparison also
    // proves that the payment's line is absent.
    expect((await rowsOf(who, 'T_inMoneyDetail', { gid: firm })).sort()).toEqual([own, added].sort())
    const change = { contentObj: { remark: '改' } }
    await who.ask('T_inMoneyDetail', 'XiuGai', { matchObj: { _id: own, gid: firm }, ...change })
    const matchObj = { _id: foreign, gid: firm }
    // the answer doesn't tell the cashier that this line exists
    expect(await who.ask('T_inMoneyDetail', 'XiuGai', { matchObj, ...change })).toEqual({ updated: 0 })
  })

  // Unlike T_structure, pay runs are closed until a position names them. An entry without any
  // right, as in the first case, is enough to open them. The 2 stands for one pay run and one
  // line.
  test.each([
    ['names them', { T_salary: {} }, 2],
    ['names other tables', { T_structure: all }, 0],
    ['has no rights yet', {}, 0],
  ])('a worker sees pay runs only if his position names them: his position %s', async (name, rights, expected) => {
    const who = await world.person(`paid ${name}`)
    await world.employ(boss, firm, who, rights)
    // the worker has made this pay run himself, when he had another position
    const [sid] = (await insert(world.db, 'T_salary', [{ gid: firm, uid: who.uid, amount: 900 }])).ids
    // Carries the worker's own `uid`, so the cases with 0 also show that having written a record
    // does not open it.
    await insert(world.db, 'T_salaryDetail', [{ gid: firm, uid: who.uid, sid, name: '罗', amount: 900 }])
    const seen = [await rowsOf(who, 'T_salary', { _id: sid }), await rowsOf(who, 'T_salaryDetail', { sid })]
    expect(seen.flat()).toHaveLength(expected)
    const { summation } = await who.ask('T_salaryDetail', 'ChaXunCount', { matchObj: { sid } })
    // With 2 expected records this gives 900, and with 0 it gives 0: the sum must not betray an
    // amount whose line is hidden.
    expect(summation).toBe(expected && 900)
    // Shows that the worker does belong to the firm, so that an empty list of pay runs is due to
    // the rule for pay and not to a failed employment. The firm must have a department by then.
    expect(await rowsOf(who, 'T_structure', { gid: firm })).not.toEqual([])
  })

  // The first `add` has to succeed, or the refusal at the end would prove nothing. The worker
  // keeps his session throughout, so rights must not be fixed at sign-in.
  test('a right that is taken from a position is gone at once', async () => {
    const who = await world.person('demoted')
    const staff = await world.employ(boss, firm, who, { T_structure: all })
    const add = () => who.ask('T_structure', 'TianJia', { contentObj: { gid: firm } })
    await add()
    const matchObj = { _id: (await world.stored('T_staff', staff))!.position_fid, gid: firm }
    await boss.ask('T_position', 'XiuGai', { matchObj, contentObj: { permission: [] } })
    await expect(add()).rejects.toThrow('403')
  })

  // The look before the change shows that he had access. State '3' then ends it, while the staff
  // record stays in the store and remains readable for him.
  test('a worker who has left sees nothing but his own staff record', async () => {
    const who = await world.person('leaving')
    const staff = await world.employ(boss, firm, who, { T_structure: all })
    expect(await rowsOf(who, 'T_structure', { gid: firm })).not.toEqual([])
    await boss.ask('T_staff', 'XiuGai', { matchObj: { _id: staff, gid: firm }, contentObj: { state: '3' } })
    expect(await rowsOf(who, 'T_structure', { gid: firm })).toEqual([])
    expect(await rowsOf(who, 'T_staff', { gid: firm })).toEqual([staff]) // his own record stays readable
  })

  // Each case spoils one field of a staff record that is otherwise valid. A function gets the
  // right value and returns the spoilt one, so the case of a deleted record turns the firm's id
  // into the same id with `del_` in front.
  test.each([
    ['marked as deleted', { gid: (firm: string) => `del_${firm}` }],
    ['whose company is a list', { gid: (firm: string) => [firm] }],
    ['without a company', { gid: () => '' }],
    ['of a worker on leave', { state: '2' }],
    ['that names several people', { name_fid: (uid: string) => [uid] }],
  ])('a user gets no rights by a staff record %s', async (name, forged: Record<string, any>) => {
    const who = await world.person(`forged ${name}`)
    const record = { gid: firm, name_fid: who.uid, state: '1' }
    const fields = Object.entries(record).map(([field, value]) => {
      // Fields that the case doesn't mention keep their valid value.
      const other = forged[field] ?? value
      return [field, typeof other === 'function' ? other(value) : other]
    })
    // Stored directly, since the question is how the server reads such a record and not whether it
    // would accept it.
    await insert(world.db, 'T_staff', [Object.fromEntries(fields)])
    expect(await rowsOf(who, 'T_structure', { gid: firm })).toEqual([])
    // Asks for the empty company as well, because one of the cases has exactly that in its staff
    // record.
    expect(await rowsOf(who, 'T_structure', { gid: '' })).toEqual([])
  })

  // The position gives full rights, but in the stranger's company, while the staff record belongs
  // to the firm. Only a position of the same company may count.
  test('a position of another company gives a worker no rights in this one', async () => {
    const all = { look: true, add: true, edit: true, del: true }
    const who = await world.person('climber')
    const permission = [{ tbname: 'T_structure', permission: all }]
    const { id } = await stranger.ask('T_position', 'TianJia', { contentObj: { gid: other, permission } })
    await insert(world.db, 'T_staff', [{ gid: firm, name_fid: who.uid, state: '1', position_fid: id }])
    await expect(who.ask('T_structure', 'TianJia', { contentObj: { gid: firm } })).rejects.toThrow('403')
  })

  // The position's list of rights holds null, a plain text and an entry with null as its rights.
  // The boss's requests must still be answered although one of his staff records leads to such a
  // list.
  test('a founder keeps his rights in his own company when a stranger enters him as a worker of another one', async () => {
    const permission = [null, 'x', { tbname: 'T_structure', permission: null }]
    const { id } = await stranger.ask('T_position', 'TianJia', { contentObj: { gid: other, permission } })
    const contentObj = { gid: other, name_fid: boss.uid, state: '1', position_fid: id }
    await stranger.ask('T_staff', 'TianJia', { contentObj })
    const seen = (await boss.ask('T_structure', 'ChaXun', { matchObj: {} })).data!.map(({ gid }) => gid)
    expect(seen).toContain(firm)
    await boss.ask('T_group', 'XiuGai', { matchObj: { _id: firm }, contentObj: { idea: '新' } })
    // Being entered as a worker must not let him edit the record of that other company.
    await expect(
      boss.ask('T_group', 'XiuGai', { matchObj: { _id: other }, contentObj: { idea: '新' } }),
    ).rejects.toThrow('403')
  })

  test('a dismissed worker sees nothing of the firm any more, whichever server process answers him', async () => {
    // A second server on the same store, which doesn't handle the dismissal itself and has to find
    // out about it.
    const second = await createServer(world.db, world.settings)
    const who = await world.person('elsewhere')
    const staff = await world.employ(boss, firm, who)
    // `inject` passes the request to the second server without a network port, so the helpers of
    // `world`, which talk to the first one, can't be used here.
    const looks = async () => {
      const headers = { authorization: `Bearer ${who.token}` }
      const payload = { tbname: 'T_structure', M_action: 'ChaXun', matchObj: { gid: firm } }
      return (await second.inject({ method: 'POST', url: '/fn/ZSGC', payload, headers })).json().data.data.length > 0
    }
    // Also makes the second server deal with the worker once while he is still employed, so
    // anything it may remember of his rights is there before the dismissal.
    expect(await looks()).toBe(true)
    await boss.ask('T_staff', 'ShanChu', { matchObj: { _id: staff, gid: firm } })
    // Asks repeatedly until the answer is false, which leaves the second server a short time to
    // notice the change.
    await expect.poll(looks).toBe(false)
    await second.close()
  })

  // With `look` off and `add` on, his own entries are the exception: the exact comparison shows
  // that the customer entered by the boss is missing.
  test('a worker who may add customers, but not look at them, sees those that he has entered', async () => {
    const who = await world.person('blind')
    await world.employ(boss, firm, who, { T_groupBook: { look: false, add: true } })
    const { id } = await who.ask('T_groupBook', 'TianJia', { contentObj: { gid: firm, nickname: '我的客户' } })
    await boss.ask('T_groupBook', 'TianJia', { contentObj: { gid: firm, nickname: '别的客户' } })
    expect(await rowsOf(who, 'T_groupBook', { gid: firm })).toEqual([id])
  })

  // None of the five tables may be looked at, so each id that comes back is there because of the
  // worker himself. The path runs from his staff record to the position, from there to the wage
  // scheme and the shifts, and over the lines of the scheme to the wage items.
  test('a worker sees his own position, pay and shifts, though he may not look at these tables', async () => {
    const who = await world.person('curious')
    const closed = { look: false }
    const tables = ['T_staff', 'T_position', 'T_wage', 'T_otherWage', 'T_attClass']
    const staff = await world.employ(boss, firm, who, Object.fromEntries(tables.map((name) => [name, closed])))
    const add = async (tbname: string, contentObj: object) =>
      (await boss.ask(tbname, 'TianJia', { contentObj: { gid: firm, ...contentObj } })).id!
    const [wage, item, shift] = [await add('T_wage', {}), await add('T_otherWage', {}), await add('T_attClass', {})]
    // This line ties the item to the scheme: without it, the worker would have no way to the
    // record in T_otherWage.
    const line = await add('T_wageDetail', { sid: wage, productId: item })
    const { position_fid } = (await world.stored('T_staff', staff))!
    const contentObj = { wage_fid: wage, attendance_fids: [shift] }
    await boss.ask('T_position', 'XiuGai', { matchObj: { _id: position_fid, gid: firm }, contentObj })
    const seen = [...tables, 'T_wageDetail'].map((tbname) => rowsOf(who, tbname, { gid: firm }))
    // The results stand in the order of `tables`, followed by the lines. Exact lists also show
    // that no other record of the firm appears.
    expect(await Promise.all(seen)).toEqual([[staff], [position_fid], [wage], [item], [shift], [line]])
  })
})

describe('ids of another company', () => {
  /** For each table: the fields elsewhere that hold ids of its records, for example `sid` in the lines of a voucher. */
  const naming = new Map<string, [tbname: string, field: string][]>()
  // Skips a missing name and tables that no request can name. Several fields may point to one
  // table, so each call adds to the list that is already there.
  const note = (named: string | undefined, tbname: string, field: string) => {
    if (named && requestTables.includes(named)) naming.set(named, [...(naming.get(named) ?? []), [tbname, field]])
  }
  for (const { route, data } of places) {
    // If the page has no line table, the first argument is undefined and `note` does nothing.
    // Otherwise the line table holds the id of its voucher in `sid`.
    note(lineTableAt(route)?.tbname && data.tbname, lineTableAt(route)?.tbname ?? '', 'sid')
    for (const { id, type, selTbname, cardTbname } of data.tb_options?.columns ?? []) {
      // A column that selects records stores their ids in a field of its own: `supplier` has the
      // id in `supplier_fid`, and a column for several records ends in `_fids`.
      note(selTbname, data.tbname, type === 'selSupplierArr' ? `${id}_fids` : `${id}_fid`)
      // Here the column itself holds the id, as `productId` does in lines of goods, so its name
      // gets no ending.
      note(cardTbname, data.tbname, id)
    }
  }
  const named = [...naming].filter(([tbname]) => !readByAll.includes(tbname))

  // The user has a company of his own and fills it with records that name the boss's record: a
  // position, wage lines, staff records and whatever else can refer to that table. The word 机密
  // marks the boss's data, and no answer may contain it.
  test.each(named)(
    'a user can’t read records of another company by writing their ids into his own records: %s',
    async (tbname, namedBy) => {
      const intruder = await world.person(`intruder-${tbname}`)
      const own = await world.foundCompany(intruder, `空壳 ${tbname}`)
      const [secret] = (await insert(world.db, tbname, [{ gid: firm, uid: boss.uid, remark: '机密' }])).ids
      // Tables whose records belong to the secret one by `sid`. Their lines get the mark too,
      // since reading them would be just as wrong.
      const lines = namedBy.filter(([, field]) => field === 'sid').map(([lineTable]) => lineTable)
      for (const table of lines)
        await insert(world.db, table, [{ gid: firm, uid: boss.uid, sid: secret, remark: '机密' }])
      // Stored directly, so that the rules for reading are tested even with links that the server
      // might refuse to save. The position belongs to the user's own company, and each of its
      // fields for ids names the secret record.
      await insert(world.db, 'T_position', [
        { _id: `job ${tbname}`, gid: own, wage_fid: secret, attendance_fids: [secret], supervisorName_fid: secret },
      ])
      await insert(world.db, 'T_wageDetail', [{ gid: own, sid: secret, productId: secret }])
      // Tries the foreign id itself as the position, and then the user's own position that refers
      // to it.
      for (const position_fid of [secret, `job ${tbname}`]) {
        const staff = { gid: own, name_fid: intruder.uid, state: '1', position_fid }
        // the server refuses a staff record that names another company's position
        await intruder.ask('T_staff', 'TianJia', { contentObj: staff }).catch(() => {})
        const seen = []
        for (const table of [tbname, ...lines])
          for (const matchObj of [{}, { _id: secret }, { gid: firm }, { sid: secret }])
            seen.push(await intruder.ask(table, 'ChaXun', { matchObj }))
        for (const [from, field] of namedBy) {
          // Adds a record of the user's own with the foreign id, then asks for the join from that
          // field, for each field that can refer to the table.
          await insert(world.db, from, [{ gid: own, uid: intruder.uid, [field]: secret }])
          const lookupObj = { from: tbname, localField: field, foreignField: '_id', as: 'named' }
          seen.push(await intruder.ask(from, 'ChaXun', { matchObj: { gid: own }, lookupObj }))
        }
        // Searches the text of all answers together, so it doesn't matter in which field or at
        // what depth the mark would appear.
        expect(JSON.stringify(seen)).not.toContain('机密')
      }
    },
  )

  // Keys that are whole numbers come in ascending order, so the states run 1, 2, 3. The scheme
  // stays visible in state 2 and disappears in state 3.
  test('a user who has left no longer sees the wage scheme that his position names', async () => {
    const who = await world.person('dismissed')
    const staff = await world.employ(boss, firm, who, { T_wage: { look: false } })
    const { id: wage } = await boss.ask('T_wage', 'TianJia', { contentObj: { gid: firm } })
    const { position_fid } = (await world.stored('T_staff', staff))!
    await boss.ask('T_position', 'XiuGai', { matchObj: { _id: position_fid }, contentObj: { wage_fid: wage } })
    for (const [state, seen] of Object.entries({ 1: [wage], 2: [wage], 3: [] })) {
      await boss.ask('T_staff', 'XiuGai', { matchObj: { _id: staff }, contentObj: { state } })
      expect(await rowsOf(who, 'T_wage', { gid: firm })).toEqual(seen)
    }
  })
})

// The server recognises a repeated save by keys that the form sends. A colleague who sends the
// boss's keys must not be taken for the boss.
test('a user who may add vouchers, but not edit them, can’t overwrite a colleague’s voucher by sending the keys of its last save', async () => {
  const who = await world.person('adds')
  await world.employ(boss, firm, who, { T_outProduct: { add: true } })
  // Uses the function `setSave`, which stores a voucher together with its lines, and not the plain
  // actions on a table.
  const save = async (by: Person, saveKey: string, record: object) =>
    world.post('setSave', { tbname: 'T_outProduct', gid: firm, saveKey, record }, by.token)
  const sent = { supplier: '客户', supplier_fid: 'customer', detail: [] }
  const { id } = (await save(boss, 'boss-save', { ...sent, form_key: 'boss-form', remark: '原文' })).body
  expect(id).toBeTruthy()
  const before = await world.stored('T_outProduct', id)
  expect(before).toMatchObject({ remark: '原文' })
  // Two form keys and two save keys make four attempts, and each also carries the boss's key
  // inside the record. Thus his keys are tried in each place, alone and together.
  for (const form_key of ['boss-save', 'boss-form'])
    for (const saveKey of ['boss-save', `own ${form_key}`]) {
      const { body } = await save(who, saveKey, { ...sent, form_key, save_key: 'boss-save', remark: '改' })
      // the server refuses a second save of the same form: `agree` then names the voucher that the first one has stored
      const [own] = [body.id ?? body.agree].flat()
      // Needed before the next line, because a missing id would also differ from the boss's id and
      // so pass.
      expect(own).toBeTruthy()
      expect(own).not.toBe(id)
    }
  expect(await world.stored('T_outProduct', id)).toEqual(before)
})

describe('the fields that every record has', () => {
  // The date 5 lies far in the past and is replaced by the server's time. The comparison with
  // `now()` can be exact because the clock stands still.
  test('the server sets owner, company and network address, and corrects the date if the phone’s clock is wrong', async () => {
    const typed = { register_date: 5, up_time: '', form_key: 'k', _id: 'mine', register_ip: 'x', uid: 'x' }
    const { id } = await boss.ask('T_structure', 'TianJia', { contentObj: { gid: firm, ...typed } })
    const record = await world.stored('T_structure', id!)
    const setByServer = { uid: boss.uid, gid: firm, register_ip: '127.0.0.1', register_date: now(), up_time: now() }
    expect(record).toMatchObject(setByServer)
    expect(id).not.toBe('mine')
  })

  // The cases lie on both sides of what the server tolerates: an hour off is kept, and two days
  // off, in either direction, is corrected.
  test.each([
    ['an hour slow: the voucher and its lines keep their date', -DAY / 24, true],
    ['two days slow: the voucher and its lines get the server’s date', -2 * DAY, false],
    ['two days fast: the voucher and its lines get the server’s date', 2 * DAY, false],
  ])('the phone’s clock is %s', async (_, off, isKept) => {
    const register_date = now() + off
    const record = { supplier_fid: 'x', register_date, detail: [{ register_date, unit: '张', unitPrice: 1 }] }
    // The save key contains the offset, so each case has a key of its own and doesn't look like a
    // repetition of the one before.
    const saved = await world.post(
      'setSave',
      { tbname: 'T_outProduct', gid: firm, saveKey: `${off}`, record },
      boss.token,
    )
    const [line] = await find(world.db, 'T_outDetail', { sid: saved.body.id })
    // Checks the voucher and its line in the same way, so that the two can't end up with different
    // dates.
    for (const one of [await world.stored('T_outProduct', saved.body.id), line])
      expect(one!.register_date).toBe(isKept ? register_date : now())
  })

  // A list marks an import. Its date 5 is kept, whereas the same date in a single record is
  // replaced by the server's time. The answer also has `ids` instead of `id`.
  test('an imported list keeps the dates of its file', async () => {
    const contentObj = [{ gid: firm, name: '白卡', register_date: 5 }]
    const { ids } = await boss.ask('T_Product', 'TianJia', { contentObj })
    expect(await world.stored('T_Product', ids![0]!)).toMatchObject({ register_date: 5 })
  })

  // The forbidden fields are dropped without an error, and the request still counts as one change
  // because of `names`. `used` is sent when adding as well, and must be missing after both steps.
  test('a change leaves out what only the server writes, and stores the rest', async () => {
    const { id } = await boss.ask('T_inProduct', 'TianJia', { contentObj: { gid: firm, used: 1, names: '旧' } })
    const contentObj = { names: '新', used: 1, oldAccount: 1, balanceAccount: 1, existCount: 9, gid: other, uid: 'x' }
    expect(await boss.ask('T_inProduct', 'XiuGai', { matchObj: { _id: id }, contentObj })).toEqual({ updated: 1 })
    const record = await world.stored('T_inProduct', id!)
    expect(record).toMatchObject({ names: '新', gid: firm, uid: boss.uid })
    expect(Object.keys(record!)).not.toEqual(expect.arrayContaining(['used']))
    expect(record).not.toHaveProperty('oldAccount')
    expect(record).not.toHaveProperty('existCount')
  })

  // `existCount` is an ordinary field in the catalogue, though a purchase must not carry it. The
  // rule for `used` is the same in both tables.
  test('a user can type the stock of goods into the catalogue, but not mark them as used', async () => {
    const { id } = await boss.ask('T_Product', 'TianJia', { contentObj: { gid: firm, existCount: 7, used: 1 } })
    expect(await world.stored('T_Product', id!)).toMatchObject({ existCount: 7 })
    expect(await world.stored('T_Product', id!)).not.toHaveProperty('used')
  })

  // Deleting here means putting `del_` before the owner's id. That is accepted for the user's own
  // id only: with the clerk's id, `uid` stays as it was.
  test('a user can mark a friend as deleted, and can’t give the record to another user', async () => {
    const { id } = await boss.ask('T_friend', 'TianJia', { contentObj: { nickname: '旧友' } })
    const matchObj = { _id: id, uid: boss.uid }
    await boss.ask('T_friend', 'XiuGai', { matchObj, contentObj: { uid: `del_${clerk.uid}` } })
    expect(await world.stored('T_friend', id!)).toMatchObject({ uid: boss.uid })
    await boss.ask('T_friend', 'XiuGai', { matchObj, contentObj: { uid: `del_${boss.uid}`, up_time: 1 } })
    expect(await world.stored('T_friend', id!)).toMatchObject({ uid: `del_${boss.uid}` })
    expect(await rowsOf(boss, 'T_friend')).not.toContain(id)
  })

  // Reading and changing must give the same explanation, so each case is sent both ways. The
  // message is part of what is tested, since users see it.
  test.each([
    ['T_nothing', {}, '没有数据表'],
    ['attempts', {}, '没有数据表'],
    ['codes', {}, '没有数据表'],
    ['T_codeCount', {}, '没有数据表'],
    ['', {}, '缺少表名'],
    ['T_staff', { gid: { $where: '1' } }, '未知'],
    ['T_staff', { 'a..b': 1 }, '字段名有误'],
  ])('the answer to a faulty request says what is wrong: %s %j', async (tbname, matchObj, message) => {
    await expect(boss.ask(tbname, 'ChaXun', { matchObj })).rejects.toThrow(message)
    await expect(boss.ask(tbname, 'XiuGai', { matchObj, contentObj: { a: 1 } })).rejects.toThrow(message)
  })

  // `$refersTo` searches one table by the content of another. It works within the user's right to
  // look: the boss finds the line, and the worker without the catalogue gets an empty list.
  test('a user who may see the goods finds delivery lines by the name of the goods, but can’t change lines by such a filter', async () => {
    const { id: goods } = await boss.ask('T_Product', 'TianJia', { contentObj: { gid: firm, name: '暗号纸' } })
    const { id } = await boss.ask('T_outDetail', 'TianJia', { contentObj: { gid: firm, productId: goods } })
    const blind = await world.person('no catalogue')
    await world.employ(boss, firm, blind, { T_Product: { look: false }, T_outProduct: { edit: true } })
    const matchObj = { productId: { $refersTo: { tbname: 'T_Product', matchObj: { name: { $regex: '暗号' } } } } }
    expect(await rowsOf(boss, 'T_outDetail', { gid: firm, ...matchObj })).toEqual([id])
    expect(await rowsOf(blind, 'T_outDetail', { gid: firm, ...matchObj })).toEqual([])
    // He may edit delivery lines, so the refusal is due to the filter. Otherwise the number of
    // changed lines would tell him whether goods with such a name exist.
    const change = blind.ask('T_outDetail', 'XiuGai', { matchObj, contentObj: { remark: '有' } })
    await expect(change).rejects.toThrow('400')
  })

  // Operators are treated in two ways: a `$set` is refused as a whole, while a `$push` is carried
  // out without the forbidden field, so `files` grows and `used` doesn't appear.
  test('a user can’t write the fields that only the server sets, not even by `$set` or `$push`', async () => {
    const { id } = await boss.ask('T_friend', 'TianJia', { contentObj: {} })
    const change = (contentObj: object) => boss.ask('T_friend', 'XiuGai', { matchObj: { _id: id }, contentObj })
    await expect(change({ $set: { uid: 'x' } })).rejects.toThrow('400')
    await change({ $push: { files: { $each: [1, 2] }, used: 1 }, infoCount: 2 })
    expect(await world.stored('T_friend', id!)).toMatchObject({ files: [1, 2], infoCount: 2 })
    expect(await world.stored('T_friend', id!)).not.toHaveProperty('used')
  })
})

describe('accounts', () => {
  // Goes through the ways to get at a field: a plain read, a projection under another name,
  // grouping, sums, the maximum, a join and a chain of joins with a projection. None may show the
  // secrets, not even for the user's own account.
  test('a user can’t read passwords and tokens, guess them or sort by them, not even his own', async () => {
    const lookup = { from: 'uni-id-users', localField: 'name_fid', foreignField: '_id', as: 'user' }
    // The hash of the boss's own session as it is stored, which gives the test an exact text to
    // search for.
    const hash = (await world.stored('uni-id-users', boss.uid))!.token[0].hash
    const replies = [
      await boss.ask('uni-id-users', 'ChaXun', { matchObj: { _id: boss.uid } }),
      await boss.ask('uni-id-users', 'ChaXun', { matchObj: {}, projectObj: { password: 1, token: 1, x: '$password' } }),
      await boss.ask('uni-id-users', 'ChaXunFL', { groupColName: 'password', pushObj: { p: '$token' } }),
      await boss.ask('uni-id-users', 'ChaXunFLSUM', { pushObj: { _id: '$password', t: { $push: '$token' } } }),
      await boss.ask('uni-id-users', 'Max', { projectObj: { password: 1, register_date: 1 } }),
      await boss.ask('T_staff', 'ChaXun', { matchObj: { gid: firm }, lookupObj: lookup }),
      await boss.ask('T_staff', 'ChaXun', {
        lookArr: [lookup],
        proArr: [{ p: '$user.password', t: { $arrayElemAt: ['$user.token', 0] } }],
      }),
    ]
    expect(JSON.stringify(replies)).not.toMatch(/secret|scrypt/)
    expect(JSON.stringify(replies)).not.toContain(hash)
    // Filters are a second way to learn a value, since a hit would confirm the guess. Each of them
    // must therefore find nothing.
    const guesses = [{ password: 'secret' }, { password: { $regex: 's' } }, { 'token.hash': hash }]
    for (const matchObj of guesses) expect(await rowsOf(boss, 'uni-id-users', matchObj)).toEqual([])
    // A join can serve as a guess too: it would match an account whose password equals the
    // nickname that the user has given to a friend.
    const joinedBy = { ...lookup, localField: 'nickname', foreignField: 'password' }
    await boss.ask('T_friend', 'TianJia', { contentObj: { nickname: 'secret' } })
    const { data } = await boss.ask('T_friend', 'ChaXun', { matchObj: { nickname: 'secret' }, lookupObj: joinedBy })
    expect(data![0]!.user).toEqual([])
  })

  // The same filter and projection are sent by the boss and by the stranger, so the difference
  // between the whole record and the card comes from who is asking.
  test('a user sees all of his own account, and others see a card', async () => {
    const contentObj = { remark: '私事', vipCode: '5', username: 'x', password: 'x', signature: '你好' }
    await boss.ask('uni-id-users', 'XiuGai', { matchObj: { _id: boss.uid, uid: { $ne: 1 } }, contentObj })
    const matchObj = { _id: boss.uid, uid: { $ne: 1 } }
    const projectObj = { f_ids: 0, password: 0, token: 0 }
    const [own] = (await boss.ask('uni-id-users', 'ChaXun', { matchObj, projectObj })).data!
    expect(own).toMatchObject({ remark: '私事', signature: '你好', username: boss.uid })
    expect(own).toMatchObject({ vipCode: '0' }) // the first level, whatever was sent
    const [card] = (await stranger.ask('uni-id-users', 'ChaXun', { matchObj, projectObj })).data!
    expect(card).toMatchObject({ nickname: 'boss', signature: '你好' })
    expect(card).not.toHaveProperty('remark')
  })

  // The ids are wrapped in functions because `boss` and `firm` have no value yet when this table
  // is built.
  test.each([
    ['uni-id-users', () => boss.uid],
    ['T_group', () => firm],
  ])('a user can’t make his record in %s so long that others load it slowly', async (tbname, _id) => {
    const change = (contentObj: object) => boss.ask(tbname, 'XiuGai', { matchObj: { _id: _id() }, contentObj })
    // The character takes three bytes in UTF-8, so this nickname comes to 180,000 bytes.
    await expect(change({ nickname: '长'.repeat(60_000) })).rejects.toThrow('413')
    // Refused even for a single character, since repeated pushes could make the record grow bit by
    // bit.
    await expect(change({ $push: { files: 'x' } })).rejects.toThrow('413')
  })

  describe('phone numbers and names', () => {
    const [open, gone] = ['13200000001', '13200000002']
    const numbers = (telphone: string) => ({ username: telphone, telphone })
    let trial: Person['ask']

    const person = (_id: string) => ({ _id, uid: _id, nickname: _id, birthday: '1990-01-01', my_invite_code: '' })

    // One account is open. The other is closed, which shows in its `writeOff_date` and in the
    // `del_` before its number. Stored directly, so that both have known ids and numbers.
    beforeAll(async () => {
      await insert(world.db, 'uni-id-users', [
        { ...person('开'), ...numbers(open), my_invite_code: 'ABC234' },
        { ...person('关'), ...numbers(`del_${gone}`), writeOff_date: now() },
      ])
      const { token } = await openSession(world.db, world.settings.demo.id)
      trial = world.asking(token)
      // The stranger's list of friends still has the number that the closed account had, which one
      // of the tests below needs.
      await insert(world.db, 'T_friend', [{ _id: 'friend', uid: stranger.uid, nickname_fid: '关', telphone: gone }])
    })

    const card = (_id: string, more = {}) => ({ ...person(_id), ...more })
    // What a sign-in page gets for a whole number: the id and the number, but neither name nor
    // birthday.
    const found = (_id: string, telphone: string) => [{ _id, uid: _id, ...numbers(telphone) }]
    const whole = card('开', { ...numbers(open), my_invite_code: 'ABC234' })
    // A number shows its first three and last four digits: 13200000001 becomes 132****0001.
    const part = { ...whole, ...numbers('132****0001') }
    const trialCard = { _id: '开', uid: '开', nickname: '开', my_invite_code: 'ABC234' }

    // The second entry is a function that returns the sender's `ask`, since the people don't exist
    // yet when the table is built.
    test.each<[string, () => Person['ask'], Record<string, unknown>, unknown[]]>([
      ['a visitor gets no list', () => world.visitor, {}, []],
      ['a visitor finds nobody by part of a number', () => world.visitor, { telphone: { $regex: '13' } }, []],
      ['a visitor finds the account of a number', () => world.visitor, { telphone: open }, found('开', open)],
      [
        'a visitor reads that an invite code exists',
        () => world.visitor,
        { my_invite_code: 'ABC234' },
        [{ my_invite_code: 'ABC234' }],
      ],
      ['a visitor does not read whose code it is', () => world.visitor, { my_invite_code: 'ABC234', _id: '开' }, []],
      [
        'a visitor does not read which number has the code',
        () => world.visitor,
        { my_invite_code: 'ABC234', telphone: open },
        [],
      ],
      [
        'a sign-in page finds the closed account of a visitor’s number',
        () => world.visitor,
        { telphone: `del_${gone}` },
        found('关', `del_${gone}`),
      ],
      [
        'a sign-in page finds the closed account of a number, also for a user who is signed in',
        () => stranger.ask,
        { telphone: `del_${gone}` },
        found('关', `del_${gone}`),
      ],
      [
        'a user finds an account by name, and sees only a part of its number',
        () => stranger.ask,
        { nickname: '开' },
        [part],
      ],
      [
        'a user finds nobody by the hidden part of a number',
        () => stranger.ask,
        { telphone: { $regex: '20000000' } },
        [],
      ],
      ['a user who has typed a whole number reads it', () => stranger.ask, { telphone: { $regex: open } }, [whole]],
      ['a user finds a number in any field that may hold it', () => stranger.ask, { username: open }, [whole]],
      [
        'a user who asks for two numbers at once finds no account by the second',
        () => stranger.ask,
        { $or: [{ telphone: gone }, { telphone: open }] },
        [],
      ],
      ['a search for a name finds no closed account', () => stranger.ask, { nickname: '关' }, []],
      ['a search for a number finds no closed account', () => stranger.ask, { telphone: { $regex: gone } }, []],
      [
        'a user finds a closed account by its id, and does not see its number',
        () => stranger.ask,
        { _id: '关', uid: { $ne: 1 } },
        [card('关')],
      ],
      [
        'a user can’t guess the number of a closed account',
        () => stranger.ask,
        { _id: '关', telphone: { $regex: gone } },
        [],
      ],
      ['the trial account reads name, picture and code', () => trial, { _id: '开' }, [trialCard]],
      ['the trial account finds nobody by birthday', () => trial, { birthday: '1990-01-01' }, []],
      ['the trial account finds nobody by part of a number', () => trial, { telphone: { $regex: '13' } }, []],
    ])('%s', async (_name, who, matchObj, expected) => {
      const { data } = await who()('uni-id-users', 'ChaXun', { matchObj })
      // Compares the records exactly, so a field too many fails as well as one too few.
      expect(data).toEqual(expected)
    })

    test('a user reads the name of a friend whose account is closed, and not his number', async () => {
      const lookupObj = { from: 'uni-id-users', localField: 'nickname_fid', foreignField: '_id', as: 'user' }
      const { data } = await stranger.ask('T_friend', 'ChaXun', { matchObj: { _id: 'friend' }, lookupObj })
      expect(data![0]!.user).toMatchObject([{ _id: '关', nickname: '关' }])
      expect(JSON.stringify(data![0]!.user)).not.toContain(gone)
    })

    // The number is read in two ways, from the account and from the user's own list of friends.
    // Both must change together when the other person starts to follow him, and differ once the
    // account is closed.
    test('a user reads the whole number of a person who follows him, though his own list of friends stores only a part of it', async () => {
      const [friend, { ask, uid }] = [await world.person('新友'), await world.person('旧友')]
      const telphone = '13200000003'
      await update(world.db, 'uni-id-users', { _id: friend.uid }, { telphone })
      // Gives first the number in the account and then the one in the list of friends.
      const read = async () => [
        (await ask('uni-id-users', 'ChaXun', { matchObj: { _id: friend.uid } })).data![0]!.telphone,
        (await ask('T_friend', 'ChaXun', { matchObj: { uid, nickname_fid: friend.uid } })).data![0]!.telphone,
      ]
      // a user learns nothing by noting another one as a friend, or by entering him as staff
      await ask('T_friend', 'TianJia', {
        contentObj: { nickname_fid: friend.uid, state: 3, telphone: '132****0003' },
      })
      const { id: gid } = await ask('T_group', 'TianJia', { contentObj: { groupname: '陷阱' } })
      await ask('T_staff', 'TianJia', { contentObj: { gid, name_fid: friend.uid, state: '1' } })
      // state 2: the friend does not follow the user, so the user does not see the friend's whole number
      await friend.ask('T_friend', 'TianJia', { contentObj: { nickname_fid: uid, state: 2 } })
      // Neither the user's own note with state 3, nor the staff record, nor the friend's state 2
      // reveals the four middle digits.
      expect(await read()).toEqual(['132****0003', '132****0003'])
      await friend.ask('T_friend', 'TianJia', { contentObj: { nickname_fid: uid, state: 1 } })
      // His list still stores 132****0003, so the whole number is put in when the list is read.
      expect(await read()).toEqual([telphone, telphone])
      const closed = { telphone: `del_${telphone}`, writeOff_date: now() }
      await update(world.db, 'uni-id-users', { _id: friend.uid }, closed)
      // The closed account shows no number any more, and the list falls back to the part that it
      // stores.
      expect(await read()).toEqual([undefined, '132****0003'])
    })

    // The friend was typed in by hand and has no `nickname_fid`, so there is no account to take a
    // number from. The stored text must come back, also when the request asks for that field
    // alone.
    test('a user can read his list of friends even if one of them has no account', async () => {
      const { ask } = await world.person('手写')
      const telphone = '132****0004'
      await ask('T_friend', 'TianJia', { contentObj: { nickname: '手写的', telphone } })
      expect((await ask('T_friend', 'ChaXun')).data).toMatchObject([{ telphone }])
      expect((await ask('T_friend', 'ChaXun', { projectObj: { telphone: 1 } })).data).toMatchObject([{ telphone }])
    })

    test('a user who tries out the hidden digits of a number has to wait', async () => {
      const { ask, token } = await world.person('guesser')
      // Fills the number up to eight digits: 1000 becomes 00001000, and the whole number is
      // 13200001000.
      const guess = (at: number) => ({ _id: '开', telphone: `132${String(at).padStart(8, '0')}` })
      // Asks just for a count, because a count of 1 instead of 0 would be enough to confirm a
      // guess.
      const payload = { tbname: 'uni-id-users', M_action: 'ChaXunCount' }
      const replies = []
      // Sends 210 different numbers one after the other, and by the last one the server must
      // answer 429.
      for (let at = 1000; at < 1210; at++)
        replies.push((await world.post('ZSGC', { ...payload, matchObj: guess(at) }, token)).status)
      expect(replies.at(-1)).toBe(429)
      // The limit concerns guessing at numbers: the same user can still open the account by its
      // id.
      expect((await ask('uni-id-users', 'ChaXun', { matchObj: { _id: '开' } })).data).toEqual([part])
    })

    // The 60 requests ask for different numbers, from 10 to 159 with gaps, and come from one
    // network address. A visitor has no session, so the address is what the requests have in
    // common.
    test('a visitor who asks for one number after the other has to wait', async () => {
      const ask = (at: number) => {
        const payload = { tbname: 'uni-id-users', M_action: 'ChaXun', matchObj: { telphone: `1${at}` } }
        return world.post('ZSGC', payload, '', '10.9.9.9')
      }
      const replies = []
      for (let at = 0; at < 60; at++) replies.push((await ask(at)).status)
      // Some margin is left on purpose: fewer than 55 must succeed, and the last must be refused,
      // but the exact limit is not fixed here.
      expect(replies.filter((status) => status === 200).length).toBeLessThan(55)
      expect(replies.at(-1)).toBe(429)
    })
  })
})

// Accepts the statuses 400 to 409, because tables may refuse a visitor for different reasons.
test('a visitor adds and deletes no record', async () => {
  for (const tbname of requestTables.filter((name) => name !== 'T_config')) {
    await expect(world.visitor(tbname, 'TianJia', { contentObj: { gid: firm } })).rejects.toThrow(/40[0-9]/)
    await expect(world.visitor(tbname, 'ShanChu', { matchObj: { gid: firm } })).rejects.toThrow(/40[0-9]/)
  }
})

describe('pictures and files on other servers, which would learn who opens a record', () => {
  const [ours, theirs] = ['/files/202701/x/%E6%9D%AF.png', 'https://elsewhere.example/x.png']
  // Holds the foreign address in each shape that a stored file might have: as a text, in an
  // object, in a list, and in an object whose path is a list. One entry is a file of this server
  // and has to survive.
  const foreign = { images: theirs, files: [{ path: theirs }, { path: ours }, [theirs], { path: [theirs] }] }
  const kept = { images: '', files: [{ path: ours }] }
  const tables = places.filter(({ data }) => data.tb_options?.columns.some(({ type }) => type === 'image'))
  // A set, since several pages may show the same table. Tables that the administrator decides on
  // are left out, because an ordinary user can't write to them.
  const names = new Set(
    tables.filter(({ data }) => decidersOf(data) !== 'administrator').map(({ data }) => data.tbname),
  )
  // this test leaves out accounts, since no request can add one, and shares, since no request can change one
  for (const other of ['', 'uni-id-users', 'T_share']) names.delete(other)

  // The stored record is checked after adding, after a change and after a push, since each of them
  // could bring in a foreign address.
  test.each([...names])('a record of %s keeps no pictures and files of other servers', async (tbname) => {
    const who = await world.person(`painter-${tbname.trim()}`)
    // Some tables refuse a record without certain fields: T_audit wants the name of an existing
    // table, and T_attData a time other than 0. The other tables simply get two fields more.
    const record = { gid: await world.foundCompany(who, `画室 ${tbname}`), tbname: 'T_staff', attTime: 1 }
    // The name is sent as the page has it, which may end in a space, and is trimmed to find the
    // record in the store.
    const { id } = await who.ask(tbname, 'TianJia', { contentObj: { ...record, ...foreign } })
    expect(await world.stored(tbname.trim(), id!)).toMatchObject(kept)
    const change = (contentObj: object) => who.ask(tbname, 'XiuGai', { matchObj: { _id: id }, contentObj })
    // A picture of this server must be accepted. It also makes `images` a text that isn't empty,
    // so the next change really has something to clear.
    await change({ images: '/empty-tx.png' })
    expect(await world.stored(tbname.trim(), id!)).toMatchObject({ images: '/empty-tx.png' })
    await change(foreign)
    // some tables refuse `$push`, by which a record can grow
    await change({ $push: { files: { path: theirs } } }).catch(() => {})
    expect(await world.stored(tbname.trim(), id!)).toMatchObject(kept)
  })

  test('an account keeps no pictures and files of other servers', async () => {
    await clerk.ask('uni-id-users', 'XiuGai', { matchObj: { _id: clerk.uid }, contentObj: foreign })
    expect(await world.stored('uni-id-users', clerk.uid)).toMatchObject(kept)
  })

  test('a voucher and its lines keep no pictures and files of other servers', async () => {
    const record = { supplier: '客户', supplier_fid: 'customer', detail: [{ ...foreign, name: '杯' }], ...foreign }
    const payload = { tbname: 'T_outProduct', gid: firm, saveKey: 'pictures', record: { ...record, remark: '图' } }
    const { id } = (await world.post('setSave', payload, boss.token)).body
    expect(await world.stored('T_outProduct', id)).toMatchObject(kept)
  })
})

// Many people use the same trial account, so what one enters there could be read by the next. The
// tables to check come from the setting `closedToTrial`.
test('the trial account keeps nothing that its users enter about themselves, and says so', async () => {
  const { id } = world.settings.demo
  const trial = world.asking((await openSession(world.db, id)).token)
  const tables = places.filter(({ data }) => data.closedToTrial).map(({ data }) => data.tbname)
  // Makes sure that the loop has something to do: with an empty list, the test would pass without
  // checking anything.
  expect(tables).toEqual(expect.arrayContaining(['T_resume', 'T_address']))
  for (const tbname of tables) {
    const contentObj = { name: '江小雪', selfCertify: [{ certifyNmu: '0000' }] }
    // An ordinary user may store the same content, so the refusal that follows is due to the
    // account and not to the record.
    const { id: own } = await boss.ask(tbname, 'TianJia', { contentObj })
    expect(await rowsOf(boss, tbname)).toContain(own)
    await expect(trial(tbname, 'TianJia', { contentObj })).rejects.toThrow('409 体验账号仅供试用，不保存')
    // Such a record can't be added by a request, so it is stored directly. It must be invisible to
    // the trial account, and `ensureAccounts` must delete it.
    const [before] = (await insert(world.db, tbname, [{ ...contentObj, uid: id }])).ids
    expect((await trial(tbname, 'ChaXun')).data).toEqual([])
    await ensureAccounts(world.db, world.settings)
    expect(await world.stored(tbname, before!)).toBeUndefined()
  }
})

// The name 'T_complain ' ends in a space, which must stay. Here the trial account may add a
// record, and can read it again only with its exact id.
test.each(['T_feedBack', 'T_complain '])(
  'a user of the trial account finds no earlier user’s number in %s',
  async (tbname) => {
    const { id: uid } = world.settings.demo
    const { token } = await openSession(world.db, uid)
    const trial = world.asking(token)
    const { id: _id } = await trial(tbname, 'TianJia', { contentObj: { name: '江小雪', telphone: '13912345678' } })
    // Not even the id in an `$in` list is enough, while the plain id below finds the record.
    for (const matchObj of [{}, { uid }, { _id: { $in: [_id] } }]) {
      expect((await trial(tbname, 'ChaXun', { matchObj })).data).toEqual([])
      await expect(trial(tbname, 'XiuGai', { matchObj, contentObj: { name: '' } })).rejects.toThrow('403')
    }
    expect((await trial(tbname, 'ChaXun', { matchObj: { _id } })).data).toHaveLength(1)
  },
)

// The clerk is employed here and stays so for the rest of the file.
test('workers read the whole record of their company, and strangers read only its card', async () => {
  await world.employ(boss, firm, clerk)
  await boss.ask('T_group', 'XiuGai', { matchObj: { _id: firm }, contentObj: { proveinfo: '证' } })
  // Leaving out one field asks for all others, so a field that is missing in the answer was held
  // back by the server. The result is undefined if no record matches.
  const see = async (who: Person, matchObj = {}) =>
    (await who.ask('T_group', 'ChaXun', { matchObj: { _id: firm, ...matchObj }, projectObj: { vis_d: 0 } })).data![0]
  expect(await see(clerk)).toMatchObject({ groupname: '甲公司', proveinfo: '证' })
  expect(await see(stranger)).toMatchObject({ groupname: '甲公司' })
  expect(await see(stranger)).not.toHaveProperty('proveinfo')
  // The filter names a field that strangers don't see. If it worked, they could find out its value
  // by trying.
  expect(await see(stranger, { proveinfo: '证' })).toBeUndefined()
  await expect(clerk.ask('T_group', 'XiuGai', { matchObj: { _id: firm }, contentObj: { idea: 'x' } })).rejects.toThrow(
    '403',
  )
  await expect(clerk.ask('T_group', 'ShanChu', { matchObj: { _id: firm } })).rejects.toThrow('403')
})

// The `gid` of a company's record names the firm where its founder worked. The stranger heads that
// firm, yet neither the id alone nor the id together with his `gid` lets him touch the record.
test('a firm can’t change or delete a company that one of its workers has founded', async () => {
  const { id } = await boss.ask('T_group', 'TianJia', { contentObj: { groupname: '新' } })
  await update(world.db, 'T_group', { _id: id }, { gid: other })
  for (const matchObj of [{ _id: id }, { _id: id, gid: other }]) {
    await expect(stranger.ask('T_group', 'XiuGai', { matchObj, contentObj: { idea: 'x' } })).rejects.toThrow('403')
    await expect(stranger.ask('T_group', 'ShanChu', { matchObj })).rejects.toThrow('403')
  }
})

// The lengths differ by table: 100,000 characters are too many for a print order or a staff
// record, while for a friend the test sends 3,000,000.
test('a record so long that colleagues could not load their lists is refused', async () => {
  const records: [string, object, number][] = [
    ['T_message', { receiptUsid: boss.uid, order: 'print' }, 100_000],
    ['T_staff', { gid: other, name_fid: boss.uid }, 100_000],
    ['T_friend', {}, 3_000_000],
  ]
  for (const [tbname, record, length] of records) {
    const contentObj = { ...record, remark: 'x'.repeat(length) }
    await expect(stranger.ask(tbname, 'TianJia', { contentObj })).rejects.toThrow('413')
  }
})

// Three limits are tested: the number of records in one request, the time that the look-up of
// their vouchers would take, and the number of vouchers deleted at once.
test('a request that adds or deletes too many records at once is refused', async () => {
  const contentObj = Array(20_001).fill({})
  await expect(boss.ask('T_friend', 'TianJia', { contentObj })).rejects.toThrow('413')
  // the server looks up the vouchers of new lines one by one, which would take too long for so many
  const lines = Array.from({ length: 20_000 }, (_, at) => ({ gid: firm, sid: `voucher ${at}` }))
  vi.stubEnv('QUERY_PATIENCE', '1')
  // The refusal is expected only if the store has a concurrency of 1, and with other stores this
  // step is skipped.
  if (world.db.concurrency === 1)
    await expect(boss.ask('T_inMoneyDetail', 'TianJia', { contentObj: lines })).rejects.toThrow('413')
  vi.unstubAllEnvs()
  // One more than a hundred vouchers, which share a remark so that a single filter finds them all.
  await insert(world.db, 'T_outProduct', Array(101).fill({ gid: firm, remark: '许多' }))
  await expect(boss.ask('T_outProduct', 'ShanChu', { matchObj: { remark: '许多' } })).rejects.toThrow('413')
})

// An order wrapped in a list is not the text `print`, so it must be refused like a missing or an
// empty one.
test('only the server stores chat messages, and only the receiver reads them and marks them as received', async () => {
  const message = { sendUsid: boss.uid, receiptUsid: clerk.uid, content: '你好', receipTime: '' }
  for (const order of [undefined, '', ['print']]) {
    const contentObj = [{ ...message, order }]
    await expect(stranger.ask('T_message', 'TianJia', { contentObj })).rejects.toThrow('403')
  }
  const [id] = (await insert(world.db, 'T_message', [message])).ids
  // Not even the sender can read the message from this table.
  expect(await rowsOf(boss, 'T_message')).not.toContain(id)
  // The text is sent along with the time of receipt, and only the time may be stored.
  await clerk.ask('T_message', 'XiuGai', { matchObj: { _id: id }, contentObj: { receipTime: 5, content: '改' } })
  expect(await world.stored('T_message', id!)).toMatchObject({ receipTime: 5, content: '你好' })
})

// The clerk may ask for his own holiday and ask again, but he can neither move the request to
// another record, nor ask for the boss's record, nor write an answer himself.
test('a user asks for approval of his own record only, and others give it', async () => {
  await world.employ(boss, firm, clerk, { T_holiday: { add: true } })
  const { id: own } = await clerk.ask('T_holiday', 'TianJia', { contentObj: { gid: firm } })
  const { id: foreign } = await boss.ask('T_holiday', 'TianJia', { contentObj: { gid: firm } })
  const asked = (productId: unknown, tbname = 'T_holiday') => ({ contentObj: { gid: firm, tbname, productId } })
  const { id } = await clerk.ask('T_audit', 'TianJia', asked(own))
  expect(isId(id)).toBe(true)
  await clerk.ask('T_audit', 'XiuGai', { matchObj: { _id: id, gid: firm }, ...asked(own) })
  const { id: another } = await clerk.ask('T_holiday', 'TianJia', { contentObj: { gid: firm } })
  // The other holiday is his own as well, so the refusal is due to the changed `productId` alone.
  const moved = { matchObj: { _id: id, gid: firm }, ...asked(another) }
  await expect(clerk.ask('T_audit', 'XiuGai', moved)).rejects.toThrow('403')
  await expect(clerk.ask('T_audit', 'TianJia', asked(foreign))).rejects.toThrow('403')
  // An answer can stand in a field of its own or be hidden in a `$push`, and both must be refused.
  for (const answer of [{ audit: '1' }, { cause: '同意' }, { $push: { staff: '老板' } }]) {
    const contentObj = { ...asked(own).contentObj, ...answer }
    await expect(clerk.ask('T_audit', 'XiuGai', { matchObj: { _id: id, gid: firm }, contentObj })).rejects.toThrow(
      '403',
    )
  }
  await expect(clerk.ask('T_audit', 'TianJia', asked(own, 'T_nothing'))).rejects.toThrow('403')
  // The boss has the right to add requests, so he gets as far as the check of the table name and
  // reads its message. The clerk is stopped earlier by the rule, with 403.
  await expect(boss.ask('T_audit', 'TianJia', asked(own, 'T_nothing'))).rejects.toThrow('没有数据表')
})

// Listing the firm's jobs gives the member his own, while naming the id gives him the boss's job.
// A terminal needs the second to print for others.
test('a member lists only his own print jobs, and finds another member’s job by its id', async () => {
  const who = await world.person('printer')
  await world.employ(boss, firm, who)
  const { id } = await boss.ask('T_print', 'TianJia', { contentObj: { gid: firm, printContent: '工资' } })
  const { id: own } = await who.ask('T_print', 'TianJia', { contentObj: { gid: firm } })
  expect(await rowsOf(who, 'T_print', { gid: firm })).toEqual([own])
  expect(await rowsOf(who, 'T_print', { _id: { $in: [id] }, gid: firm })).toEqual([id])
  // a member can't join the other print jobs to his own one
  const lookupObj = { from: 'T_print', localField: 'gid', foreignField: 'gid', as: 'all' }
  const [joined] = (await who.ask('T_print', 'ChaXun', { matchObj: { _id: own, gid: firm }, lookupObj })).data!
  expect(joined!.all.map((one: { _id: string }) => one._id)).toEqual([own])
  // Searches by content and not by id. The answer must not show that such a payslip exists, so it
  // says that nothing was changed.
  const guess = { matchObj: { gid: firm, printContent: '工资' }, contentObj: { remark: '?' } }
  expect(await who.ask('T_print', 'XiuGai', guess)).toEqual({ updated: 0 })
  // With the id he may write the result into the boss's job, as a terminal does after printing.
  const told = { matchObj: { _id: id, gid: firm }, contentObj: { result: '已打印' } }
  expect(await who.ask('T_print', 'XiuGai', told)).toEqual({ updated: 1 })
})

test('all members print on a terminal, and only its owner changes or deletes it', async () => {
  const [office, thief] = [await world.person('office'), await world.person('thief')]
  for (const who of [office, thief]) await world.employ(boss, firm, who)
  const terminal = { gid: firm, terminal: '前台', platform: 'WINDOWS', printings: [{ printName: '激光' }] }
  const { id: _id } = await office.ask('T_online', 'TianJia', { contentObj: { ...terminal, userID: office.uid } })
  const before = await world.stored('T_online', _id!)
  // The filters name the terminal by its id, by the firm and by the user who runs it. None of them
  // may let a colleague change, reset or delete it.
  for (const matchObj of [{ _id }, { _id, gid: firm }, { gid: firm }, { userID: office.uid, gid: firm }]) {
    const contentObj = { userID: thief.uid, printings: [] }
    await thief.ask('T_online', 'XiuGai', { matchObj, contentObj }).catch(() => {})
    await thief
      .ask('T_online', 'MoRen', { matchObj: { gid: firm, ...matchObj }, contentObj: { up_time: 0 } })
      .catch(() => {})
    await thief.ask('T_online', 'ShanChu', { matchObj }).catch(() => {})
  }
  expect(await world.stored('T_online', _id!)).toEqual(before)
  // The colleague still sees the terminal, since he needs it for printing.
  expect(await rowsOf(thief, 'T_online', { gid: firm })).toContain(_id)
  // The owner finds his terminal without its id, by firm, user and name, and may change and delete
  // it in this way.
  const matchObj = { gid: firm, userID: office.uid, terminal: '前台' }
  expect(await office.ask('T_online', 'XiuGai', { matchObj, contentObj: { up_time: 5 } })).toEqual({ updated: 1 })
  expect(await office.ask('T_online', 'ShanChu', { matchObj })).toEqual({ affectedDocs: 1 })
})

// An empty `gid` must not act as a company that all users share, so each filter is also tried with
// the empty company named in it.
test.each(['T_formula', 'T_online', 'T_print'])(
  'a record without a company is read and changed by its writer alone: %s',
  async (tbname) => {
    const { id } = await boss.ask(tbname, 'TianJia', { contentObj: { remark: '私' } })
    expect(await world.stored(tbname, id!)).toMatchObject({ uid: boss.uid, gid: '' })
    for (const matchObj of [{}, { gid: '' }, { _id: id }, { gid: '', _id: id }]) {
      expect(await rowsOf(boss, tbname, matchObj)).toContain(id)
      expect(await rowsOf(stranger, tbname, matchObj)).not.toContain(id)
      await stranger.ask(tbname, 'XiuGai', { matchObj, contentObj: { remark: '?' } }).catch(() => {})
      await stranger.ask(tbname, 'ShanChu', { matchObj }).catch(() => {})
    }
    expect(await world.stored(tbname, id!)).toMatchObject({ remark: '私' })
  },
)

// Three users write in turn: the first adds a line to one list, the second adds one to another
// list, and the third replaces the second's line. All of it must end up in one record.
test('all users share the help texts, which stand in one record for each table', async () => {
  const line = (text: string) => ({ text, show: true, disabled: false })
  // Changing needs a filter, and adding has none. The forged `uid` is sent in both cases.
  const save = (who: Person, M_action: 'TianJia' | 'XiuGai', changes: Record<string, unknown>) =>
    who.ask('T_helpInfo', M_action, {
      ...(M_action === 'XiuGai' && { matchObj: { tbname: 'T_work', gid: '1' } }),
      contentObj: { tbname: 'T_work', gid: '1', uid: 'x', changes },
    })
  await save(boss, 'TianJia', { List: [line('甲')] })
  await save(stranger, 'TianJia', { Edit: [line('乙')] })
  // `was` names the old text, which tells the server which line is to be replaced.
  await save(clerk, 'XiuGai', { Edit: [{ ...line('丙'), was: '乙' }] })
  const made = { contentObj: { tbname: `T_${'x'.repeat(9)}`, changes: {} } }
  await expect(stranger.ask('T_helpInfo', 'TianJia', made)).rejects.toThrow('没有数据表')
  const { data } = await world.visitor('T_helpInfo', 'ChaXun', { matchObj: { tbname: 'T_work', gid: '1' } })
  // The default lines come first and the users' lines after them. 乙 is gone, because 丙 has taken
  // its place.
  const helpInfo = { List: [...defaultHelp('List'), line('甲')], Edit: [...defaultHelp('Edit'), line('丙')] }
  // `uid` is that of the clerk, who wrote last, and not the 'x' that was sent.
  expect(data).toMatchObject([{ uid: clerk.uid, helpInfo }])
})
