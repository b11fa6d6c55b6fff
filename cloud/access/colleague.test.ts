/** A worker who may only enter requests for leave finds no way to read his colleagues' papers and pay. */
import { beforeAll, describe, expect, test } from 'vitest'
import { allColumns, places, placesOf } from '#app/tables.ts'
import { monthOf } from '#model/attendance.ts'
import { DAY } from '#model/clock.ts'
import type { Doc, Filter } from '#model/request.ts'
import { isInMatrix } from '#model/rights.ts'
import type { Column, TableData } from '#model/table.ts'
import { Office } from '#cloud/posting/testing.ts'
import { find, insert, remove, update } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

type World = Awaited<ReturnType<typeof testServer>>

let world: World
let boss: Awaited<ReturnType<World['person']>>, worker: typeof boss
let firm: string

/** Secret columns hold, for example, identity numbers, accounts or pay. */
const isSecret = ({ tb_options }: TableData, { title, type }: Column) =>
  /身份|账号|学历|简历|薪|工价|应发|密码|令牌/.test(title) ||
  (tb_options!.tbname === '员工' && /现在地址|文件|备注/.test(title)) ||
  (/待遇|结算|记工|股份/.test(tb_options!.tbname) &&
    ['number', 'digit'].includes(type) &&
    !/天数|数量|试用期/.test(title))

/** Workers may see their company's chat accounts. The table `T_groupBooktest` is only there to try out columns. */
const notSecret = ['T_group.Other_account', 'T_groupBooktest.otherAccount', 'T_groupBooktest.payAccount']

/**
 * Several places can show the same table, so the names are trimmed and deduplicated, and places
 * without a table name drop out.
 */
const tables = [...new Set(places.map(({ data }) => data.tbname.trim()))].filter((name) => name)

interface Secret {
  tbname: string
  field: string
  /** No other field has this text: an answer that contains it has leaked the secret. */
  value: string | number
}
/**
 * Filled in `beforeAll`, so it is still empty while vitest collects the tests. That is why the
 * tests loop over it inside their bodies instead of using `test.each`.
 */
const secrets: Secret[] = []

beforeAll(async () => {
  world = await testServer()
  ;[boss, worker] = [await world.person('boss'), await world.person('worker')]
  firm = await world.foundCompany(boss, '甲公司')
  // Leave is the worker's only right. `T_holiday` therefore serves below as the table from which
  // he starts joins and in which his own record lies.
  await world.employ(boss, firm, worker, { T_holiday: { add: true, edit: true, del: true } })
  // Each table that exists in the test database gets one record with a value in every secret
  // column. The record carries the boss's `uid`, so that no answer can be justified by the worker
  // owning it.
  for (const tbname of tables.filter((one) => world.db.collections.has(one))) {
    const columns = placesOf(tbname).flatMap(({ data }) =>
      (data.tb_options?.columns ?? []).filter((column) => isSecret(data, column)),
    )
    // A column that several places declare appears here once, because the map keeps one entry per
    // id. Otherwise a later value would overwrite the stored one, and the earlier secret could
    // never be found.
    const fields = [...new Map(columns.map((column) => [column.id, column]))]
    const record: Doc = { _id: `one ${tbname}`, gid: firm, uid: boss.uid, sid: 'one', productId: 'one' }
    for (const [field, { type }] of fields) {
      // no id and no time can contain a number with a fraction
      const number = 7_000_000.5 + secrets.length
      // The first secret is 7000000.5, or 机密7000000.5 in a text column, and the number rises by
      // one with each secret. All the numbers have the same length, so no secret is part of
      // another and a plain text search names the right field.
      const value = ['number', 'digit'].includes(type) ? number : `机密${number}`
      record[field] = type === 'array' ? [{ account: value }] : value
      if (!notSecret.includes(`${tbname}.${field}`)) secrets.push({ tbname, field, value })
    }
    if (['T_staff', 'T_groupBook'].includes(tbname)) {
      // when a user adds a friend to the staff or the contacts, `sourceId` keeps his notes about this friend
      const value = `机密${7_000_000.5 + secrets.length}`
      // The column patterns above judge only declared columns, so this field is added by hand, in
      // the same array form as the other accounts.
      record.sourceId = [{ account: value }]
      secrets.push({ tbname, field: 'sourceId', value })
    }
    await insert(world.db, tbname, [record])
  }
})

const ask = async (datar: Doc) => (await world.post('ZSGC', datar, worker.token)).body

// The other tests pass if `secrets` is empty, because then there is nothing to find. This one
// fails if the patterns or the setup no longer reach the important tables.
test('the company of these tests has data that its worker may not see', () => {
  const names = new Set(secrets.map(({ tbname }) => tbname))
  for (const one of ['T_staff', 'T_salaryDetail', 'T_wage', 'T_stock', 'T_work']) expect(names).toContain(one)
})

test('no list, sum, group or join tells a worker what he may not see', async () => {
  const leaks = new Set<string>()
  // Searches the whole answer as text, so a value is found at any depth and under any name. The
  // set keeps one entry per field and way, however many filters reveal it.
  const look = (answer: unknown, way: string) => {
    const text = JSON.stringify(answer)
    for (const { tbname, field, value } of secrets)
      if (text.includes(String(value))) leaks.add(`${tbname}.${field} by ${way}`)
  }
  for (const tbname of new Set(secrets.map((one) => one.tbname))) {
    const fields = secrets.filter((one) => one.tbname === tbname).map(({ field }) => field)
    // The same question is asked with the company named, with no condition at all, and with the
    // exact id, since a rule may hold for one form of filter and not for another.
    for (const matchObj of [{ gid: firm }, {}, { _id: `one ${tbname}` }]) {
      look(await ask({ tbname, M_action: 'ChaXun', matchObj }), 'its list')
      look(await ask({ tbname, M_action: 'ChaXunCount', matchObj }), 'its sum')
    }
    const matchObj = { gid: firm }
    // Both sides carry the same `gid`, so an unguarded join would put the company's records from
    // `tbname` under `found`, although the worker asks for another table.
    const lookupObj = { from: tbname, localField: 'gid', foreignField: 'gid', as: 'found' }
    look(await ask({ tbname: 'T_holiday', M_action: 'ChaXun', matchObj, lookupObj }), 'a join')
    look(await ask({ tbname: 'T_structure', M_action: 'ChaXunSum', matchObj, lookArr: [lookupObj] }), 'a join')
    for (const field of fields) {
      // The secret comes back as `x` or `y`, so removing fields by their own name is not enough. A
      // sum over a field that only one record fills is that record's value, so sums are as telling
      // as lists.
      const other = { x: `$${field}`, y: { $sum: `$${field}` } }
      look(await ask({ tbname, M_action: 'ChaXun', matchObj, projectObj: other }), 'another name')
      look(await ask({ tbname, M_action: 'Max', matchObj, projectObj: { [field]: 1 } }), 'the greatest')
      look(await ask({ tbname, M_action: 'ChaXunFL', matchObj, groupColName: field, pushObj: other }), 'groups')
      const pushObj = { _id: `$${field}`, sum: { $sum: `$${field}` }, all: { $push: `$${field}` } }
      look(await ask({ tbname, M_action: 'ChaXunFLSUM', matchObj, pushObj }), 'sums')
    }
  }
  expect([...leaks]).toEqual([])
})

test('a worker who writes guesses into his own record, and asks for records with the same values, finds none', async () => {
  // One record holds all the secret values as a list, so that a single join per path tries every
  // one of them.
  const guessed = { _id: 'guesses', gid: firm, uid: worker.uid, remark: secrets.map(({ value }) => value) }
  await insert(world.db, 'T_holiday', [guessed])
  const leaks: string[] = []
  for (const { tbname, field } of secrets)
    for (const path of [field, `${field}.account`]) {
      // The join is tried in both directions: from the guesses to the secret table, and from the
      // secret table to the guesses. A filled `found` already confirms a guess, even if the secret
      // field itself is left out of the answer.
      const there = { from: tbname, localField: 'remark', foreignField: path, as: 'found' }
      const back = { from: 'T_holiday', localField: path, foreignField: 'remark', as: 'found' }
      const answers = [
        await ask({ tbname: 'T_holiday', M_action: 'ChaXun', matchObj: { _id: 'guesses' }, lookupObj: there }),
        await ask({ tbname, M_action: 'ChaXun', matchObj: { gid: firm }, lookupObj: back }),
      ]
      if (answers.some(({ data }) => data.data.some(({ found }: Doc) => found.length))) leaks.push(`${tbname}.${path}`)
    }
  // This record contains every secret in plain text and later tests search answers for those
  // texts. It is removed before the check, so that a failure here does not spoil them.
  await remove(world.db, 'T_holiday', { _id: 'guesses' })
  expect(leaks).toEqual([])
})

test('no link, form or function tells a worker what he may not see', async () => {
  const answers: unknown[] = []
  const call = async (name: string, body: Doc) =>
    answers.push((await world.post(name, { gid: firm, ...body }, worker.token)).body)
  // One day before the start of this month lies in the month before. On 15 March the start is 1
  // March, a day earlier is the last of February, and `monthOf` then gives the whole of February.
  const { start: salaryDate, end } = monthOf(monthOf(Date.now()).start - DAY)
  for (const name of ['salary', 'getAttData']) await call(name, { salaryDate })
  await call('getPredict', { startDate: salaryDate, endDate: end - 1 })
  for (const tbname of new Set(secrets.map((one) => one.tbname))) {
    const _id = `one ${tbname}`
    // The worker tries to share a record that he may not read himself. The link is then opened
    // once without a login and once with his own.
    const link = await ask({
      tbname: 'T_share',
      M_action: 'TianJia',
      contentObj: { gid: firm, tbname, dataIds: [_id] },
    })
    for (const authorization of ['', `Bearer ${worker.token}`]) {
      // If no link was made, the header is empty and the request is sent all the same, so a
      // refusal does not end the test.
      const headers = { 'x-share': link.data?.id ?? '', authorization }
      const payload = { tbname, M_action: 'ChaXun', matchObj: { _id } }
      answers.push((await world.server.inject({ method: 'POST', url: '/fn/ZSGC', headers, payload })).json())
    }
    await call('getUses', { tbname, matchObj: { _id, gid: firm } })
    for (const mode of ['save', 'delete']) await call('setSave', { tbname, mode, saveKey: tbname, record: { _id } })
    for (const { id: field } of allColumns(tbname))
      await call('nextNumber', { tbname, field, record: { _id }, param: { codeCnName: field } })
  }
  const text = JSON.stringify(answers)
  expect(secrets.filter(({ value }) => text.includes(String(value)))).toEqual([])
})

test('a worker with rights to a table sees its closed fields, and in other tables only the closed fields that he needs for his work', async () => {
  const tables = new Set(secrets.map(({ tbname }) => tbname))
  const opened: Record<string, string[]> = {}
  for (const right of new Set(places.filter(({ data }) => isInMatrix(data)).map(({ data }) => data.tbname.trim()))) {
    // Each right goes to a new person, so that rights do not add up and every opened field can be
    // traced to one table.
    const { token } = await hired(right)
    const answers = await Promise.all(
      [...tables].map(async (tbname) => {
        const datar = { tbname, M_action: 'ChaXun', matchObj: { gid: firm } }
        return JSON.stringify((await world.post('ZSGC', datar, token)).body)
      }),
    )
    const isRead = ({ value }: Secret) => answers.some((text) => text.includes(String(value)))
    // A table of which all secrets are read appears by its name alone, one read in part with its
    // fields, as in `T_groupBook: otherAccount,payAccount`, and one that stays closed not at all.
    const found = [...tables].flatMap((tbname) => {
      const [all, read] = [secrets, secrets.filter(isRead)].map((some) => some.filter((one) => one.tbname === tbname))
      if (!read!.length) return []
      return read!.length === all!.length ? tbname : `${tbname}: ${read!.map(({ field }) => field)}`
    })
    // Rights that open nothing get no entry. As the comparison below is exact, a right that newly
    // opens a field fails the test, and so does one that no longer opens what it should.
    if (found.length) opened[right] = found
  }
  expect(opened).toEqual({
    T_groupBook: ['T_groupBook'],
    T_otherWage: ['T_otherWage'],
    // users who make payments see the partners' accounts
    T_outMoney: ['T_groupBook: otherAccount,payAccount'],
    // users who make pay runs see the accounts of the staff and the wage schemes
    T_salary: ['T_salary', 'T_salaryDetail', 'T_staff: payAccount', 'T_wage'],
    T_staff: ['T_staff'],
    T_stock: ['T_stock'],
    T_wage: ['T_otherWage', 'T_wage'],
    T_work: ['T_work', 'T_workDetail'],
  })
})

async function hired(tbname: string) {
  const one = await world.person(`worker of ${tbname}`)
  await world.employ(boss, firm, one, { [tbname]: { add: true, edit: true, del: true } })
  return one
}

test('a worker who guesses a secret does not learn whether he is right', async () => {
  const leaks: string[] = []
  const steps = new Map<string, Doc>([
    ['ChaXun', {}],
    ['ChaXunCount', {}],
    ['XiuGai', { contentObj: { remark: '改' } }],
    ['ShanChu', {}],
    ['MoRen', { contentObj: { used: 0 } }],
  ])
  for (const { tbname, field, value } of secrets) {
    // Builds the same conditions in the same order for any guess, so that position `at` pairs each
    // right guess with its wrong counterpart.
    const conditions = (guess: unknown): Filter[] => [
      { [field]: guess },
      { [field]: { $regex: String(guess) } },
      { [field]: { $gte: guess } },
      { [field]: { $ne: guess } },
      { [`${field}.account`]: guess },
      { [field]: { $elemMatch: { account: guess } } },
      { $or: [{ [field]: guess }] },
    ]
    // The wrong guess has the type of the secret but matches no stored value. 9999999 is above all
    // the seeded numbers, so with `$gte` the right guess would match the record and the wrong one
    // would not.
    const wrong = typeof value === 'number' ? 9_999_999 : '别的'
    const others = conditions(wrong)
    for (const [at, right] of conditions(value).entries())
      for (const [M_action, rest] of steps) {
        const answers = []
        for (const guess of [right, others[at]]) {
          const matchObj = { gid: firm, ...guess }
          answers.push(await ask({ tbname, M_action, matchObj, ...rest }))
          if (M_action !== 'ChaXun') continue
          // Here the guess is hidden inside a condition on `_id`, where a check of only the outer
          // field names would miss it.
          const refers = { _id: { $refersTo: { tbname, matchObj } } }
          answers.push(await ask({ tbname, M_action, matchObj: refers }))
        }
        // The right guess is asked first, so the first half of the answers belongs to it: two of
        // four for `ChaXun`, one of two otherwise. Any difference in the text, be it a count, a
        // message or a row, counts as a leak.
        const [one, other] = [answers.slice(0, answers.length / 2), answers.slice(answers.length / 2)]
        if (JSON.stringify(one) !== JSON.stringify(other)) leaks.push(`${M_action} ${tbname} ${JSON.stringify(right)}`)
      }
  }
  expect(leaks).toEqual([])
})

test('a worker does not read a colleague’s pay, not even if a save has stored it in a field without a column', async () => {
  const office = new Office(world, boss, firm)
  // With a quantity of 1 the amount equals the unit price, so one search text covers both fields.
  const line = { productId: '', name: '折盒', quantity: 1, unit: '张', unitPrice: 7654.5, amount: 7654.5 }
  await office.save('T_work', office.new({ supplier: '罗', supplier_fid: 'somebody', type: '自定义', detail: [line] }))
  for (const tbname of ['T_work', 'T_workDetail']) {
    const filter = { tbname, M_action: 'ChaXun', matchObj: { gid: firm } }
    // The boss must see the figure first. Without this the next check would also pass if the save
    // had stored no pay at all.
    expect(JSON.stringify((await world.post('ZSGC', filter, boss.token)).body)).toContain('7654.5')
    expect(JSON.stringify(await ask(filter))).not.toContain('7654.5')
  }
})

test('a worker who sorts by pay does not learn who is paid more', async () => {
  // The dates 1000, 999 and 998 put the records newest first in the order of their ids, while pay
  // would order them 9, 8, 7 or 7, 8, 9. Both begin with another record, so even a single returned
  // row shows which order was used.
  const amounts = [8, 9, 7]
  const record = { gid: firm, uid: boss.uid, supplier_fid: 'somebody' }
  const works = amounts.map((dueAmount, at) => ({ ...record, dueAmount, register_date: 1_000 - at }))
  const { ids } = await insert(world.db, 'T_work', works)
  const matchObj = { _id: { $in: ids }, gid: firm }
  for (const M_action of ['ChaXun', 'Max'])
    for (const more of [{ sortText: 'dueAmount' }, { projectObj: { dueAmount: 1 }, pageSize: 3 }]) {
      const { data } = await ask({ tbname: 'T_work', M_action, matchObj, ...more })
      // Compares only as many ids as came back, so a shorter or empty answer passes as long as its
      // order does not follow pay.
      expect(data.data.map(({ _id }: Doc) => _id)).toEqual(ids.slice(0, data.data.length))
    }
})

describe('closed fields', () => {
  const papers = { selfCertify: [{ certifyNmu: '110' }], payAccount: [{ account: '62' }], remark: '试用' }
  let own: string, colleague: string, work: string, line: string

  beforeAll(async () => {
    const [staff] = await find(world.db, 'T_staff', { name_fid: worker.uid })
    own = staff!._id
    // The worker and his colleague get the same papers, so a difference in what can be read comes
    // from whose record it is and not from its content.
    await update(world.db, 'T_staff', { _id: own }, papers)
    const record = { gid: firm, uid: boss.uid }
    ;[colleague] = (await insert(world.db, 'T_staff', [{ ...record, name: '罗', ...papers }])).ids as [string]
    // Jobs name the staff record's id, not the user's `uid`. The first job is the worker's and the
    // second his colleague's, and the lines below follow the same order through `sid`.
    const jobs = [own, colleague].map((supplier_fid) => ({ ...record, supplier_fid, dueAmount: 30 }))
    const works = (await insert(world.db, 'T_work', jobs)).ids
    const lines = works.map((sid) => ({ ...record, sid, unitPrice: 5, quantity: 6 }))
    ;[work, line] = [works[0]!, (await insert(world.db, 'T_workDetail', lines)).ids[0]!]
  })

  // Returns the ids of the records that contain the field at all. A closed field is expected to be
  // missing from a record that may itself still be listed, as with a colleague's name.
  const read = async ({ ask }: typeof boss, tbname: string, field: string, condition = {}) =>
    (await ask(tbname, 'ChaXun', { matchObj: { gid: firm, ...condition } }))
      .data!.filter((one) => field in one)
      .map(({ _id }) => _id)

  test('a worker reads the closed fields of his own records', async () => {
    expect(await read(worker, 'T_staff', 'selfCertify')).toEqual([own])
    // The colleague has the same account, so a filter that also searched closed fields of others
    // would return both records.
    expect(await read(worker, 'T_staff', 'payAccount', { 'payAccount.account': '62' })).toEqual([own])
    expect(await read(worker, 'T_work', 'dueAmount')).toEqual([work])
    expect(await read(worker, 'T_workDetail', 'unitPrice')).toEqual([line])
    // The colleague's job is also worth 30, so a sum that included it would be at least 60.
    expect((await worker.ask('T_work', 'ChaXunCount', { matchObj: { gid: firm } })).summation).toBe(30)
    // a worker who picks a colleague sees his name and position
    expect(await read(worker, 'T_staff', 'name')).toContain(colleague)
  })

  test('a clerk with rights to a table reads its closed fields', async () => {
    const clerk = await world.person('clerk')
    // An empty set of rights, without adding, editing or deleting, is enough to open the table's
    // closed fields.
    await world.employ(boss, firm, clerk, { T_staff: {} })
    expect(await read(clerk, 'T_staff', 'payAccount')).toEqual(expect.arrayContaining([own, colleague]))
    expect(await read(clerk, 'T_work', 'dueAmount')).toEqual([])
  })

  test.each([
    ['a supplier', 'T_outMoney', 'T_groupBook', 'payments'],
    ['a worker', 'T_salary', 'T_staff', 'wages'],
  ])('a cashier reads the account of %s if he has rights to %s', async (_, named, tbname, paid) => {
    const [_id] = (await insert(world.db, tbname, [{ gid: firm, uid: boss.uid, ...papers, sourceId: 1 }])).ids
    const cashier = await world.person(`cashier of ${paid}`)
    await world.employ(boss, firm, cashier, { [named]: { add: true } })
    expect(await read(cashier, tbname, 'payAccount', { 'payAccount.account': '62' })).toContain(_id)
    // The right to pay opens the account and nothing more: the identity papers and the notes stay
    // closed in every record of that table.
    for (const field of ['selfCertify', 'sourceId']) expect(await read(cashier, tbname, field)).toEqual([])
  })

  test('a user who may edit positions reads the names of wage schemes, and nothing else of them', async () => {
    const scheme = { gid: firm, uid: boss.uid, name: '计时', salary: 6000, remark: '6000' }
    const [_id] = (await insert(world.db, 'T_wage', [scheme])).ids
    const keeper = await world.person('keeper')
    await world.employ(boss, firm, keeper, { T_position: { edit: true } })
    expect(await read(keeper, 'T_wage', 'name', { name: { $regex: '计时' } })).toEqual([_id])
    expect(await read(keeper, 'T_wage', 'salary')).toEqual([])
    // The scheme has exactly this salary, yet the filter must find nothing, or the keeper could
    // find out the pay by trying numbers.
    expect(await read(keeper, 'T_wage', 'name', { salary: 6000 })).toEqual([])
    expect(await read(worker, 'T_wage', 'name')).toEqual([])
  })

  test('the founder reads all closed fields', async () => {
    expect((await read(boss, 'T_staff', 'payAccount')).sort()).toEqual(expect.arrayContaining([own, colleague]))
    expect((await read(boss, 'T_work', 'dueAmount')).length).toBeGreaterThan(1)
  })
})
