/*
 * Sends reading requests to a test database and compares the answers, so that a change in order,
 * in missing fields or in the type of a value shows up. Requests go through `ask`, which fills in
 * an action, a table and a view for each table that the request touches. The records are inserted
 * once and shared by the tests, so a new or changed record can shift orders, counts and sums that
 * several tests expect. The tests lead from plain rows through joins, hidden data and counts to
 * groups and the greatest document number.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import type { Datar, Doc } from '#model/request.ts'
import { insert, read, type View } from './index.ts'
import { testDatabase } from './testing.ts'

const db = await testDatabase(['T_staff', 'T_position', 'T_wage', 'T_wageDetail', 'T_otherWage', 'T_outProduct'])

/**
 * `datar` is spread last, so a test can replace the default action and table. A table that `views`
 * does not name gets the view `{ rows: {} }`, which hides nothing.
 */
const ask = (datar: Partial<Datar>, views: Record<string, View> = {}) =>
  read(db, { M_action: 'ChaXun', tbname: 'T_outProduct', ...datar }, async (tbname) => views[tbname] ?? { rows: {} })

const ids = async (datar: Partial<Datar>) => (await ask(datar)).data!.map(({ _id }) => _id)

const sale = (_id: string, register_date: unknown, fields: Doc = {}) => ({ _id, gid: 'g1', register_date, ...fields })

beforeAll(async () => {
  // Dates and amounts mix numbers with numeric text. Records c and d share the date 2000, so their
  // order falls to the id. Only z belongs to g2 and has a `secret`: the tests of hidden data rely
  // on it, while those that ask for g1 leave it out.
  await insert(db, 'T_outProduct', [
    sale('a', 1000, { supplier: '甲', amount: '20', dueAmount: 15, quantity: '2', outNumber: 'SPCK25069999' }),
    sale('b', '3000', { supplier: '乙', amount: 100.1, quantity: 'x', outNumber: 'SPCK250610000' }),
    sale('c', 2000, { supplier: '甲', amount: '3', dueAmount: '', outNumber: '' }),
    sale('d', 2000, { supplier: '乙', amount: '0.2', outNumber: 'SPCK25071001', used: 1 }),
    sale('e', '', { amount: 'x', outNumber: '99' }),
    { ...sale('z', 5000, { supplier: '丙', amount: 999, secret: 'k' }), gid: 'g2' },
  ])
  await insert(db, 'T_staff', [
    { _id: 's1', gid: 'g1', name: '张', position_fid: 'p1', register_date: 2 },
    { _id: 's2', gid: 'g1', name: '李', position_fid: '', register_date: 1 },
  ])
  await insert(db, 'T_position', [{ _id: 'p1', name: '会计', wage_fid: 'w1', attendance_fids: ['c1'], token: 'k' }])
  await insert(db, 'T_wage', [
    { _id: 'w1', name: '月薪' },
    { _id: 'w2', name: '计件' },
  ])
  // d2 goes in before d1 but has the later date, so the order o1, o2 that the chain of joins
  // expects can't come from the order of insertion.
  await insert(db, 'T_wageDetail', [
    { _id: 'd2', sid: 'w1', productId: 'o2', register_date: 2 },
    { _id: 'd1', sid: 'w1', productId: 'o1', register_date: 1 },
    { _id: 'd3', sid: '', productId: 'o1' },
  ])
  await insert(db, 'T_otherWage', [
    { _id: 'o1', name: '餐补' },
    { _id: 'o2', name: '车补' },
  ])
})

describe('rows', () => {
  test('rows come page by page, the newest first; if the request names a field to sort by, the largest value comes first', async () => {
    const matchObj = { gid: 'g1' }
    // b comes first because its text '3000' counts as a number. d precedes c, as equal dates are
    // sorted by descending id.
    expect(await ids({ matchObj })).toEqual(['b', 'd', 'c', 'a', 'e'])
    // Page 2 with 2 rows a page skips b and d.
    expect(await ids({ matchObj, page: 2, pageSize: 2 })).toEqual(['c', 'a'])
    // Numeric text is compared as a number: '20' of a precedes '3' of c, which plain text order
    // would reverse. The 'x' of e is no number and comes after them.
    expect(await ids({ matchObj, sortText: 'amount' })).toEqual(['b', 'a', 'c', 'd', 'e'])
    // No supplier is a number, so the text decides by its bytes, where 甲 is greater than 乙. Within
    // one supplier the newer record comes first, and e, which has none, ends the list.
    expect(await ids({ matchObj, sortText: 'supplier' })).toEqual(['c', 'a', 'b', 'd', 'e'])
  })

  test('rows come with their count', async () => {
    expect(await ask({ matchObj: { gid: 'nobody' } })).toEqual({ data: [], affectedDocs: 0 })
    expect(await ask({ M_action: 'ChaXunSum', matchObj: { used: 1 }, projectObj: { amount: 1 } })).toEqual({
      data: [{ _id: 'd', amount: '0.2' }],
      affectedDocs: 1,
    })
  })

  // Choosing fields keeps `_id` unless it is set to 0, and a chosen field that the record lacks is
  // left out. If the projection only drops fields, all others stay. A text that begins with `$`
  // copies a field, while values such as '0' or an empty list are returned as they are. In the
  // last case `constructor` must be missing from the answer, since the record only inherits it.
  test.each<[object, Doc]>([
    [{}, { _id: 'p1', name: '会计', wage_fid: 'w1', attendance_fids: ['c1'], token: 'k' }],
    [
      { name: 1, missing: 1 },
      { _id: 'p1', name: '会计' },
    ],
    [{ name: 1, _id: 0 }, { name: '会计' }],
    [{ _id: 1 }, { _id: 'p1' }],
    [
      { token: 0, _id: 0 },
      { name: '会计', wage_fid: 'w1', attendance_fids: ['c1'] },
    ],
    [
      { nickname_fid: '$_id', tpye: '个人', log: [], state: '0', uid: '' },
      { _id: 'p1', nickname_fid: 'p1', tpye: '个人', log: [], state: '0', uid: '' },
    ],
    [JSON.parse('{ "__proto__": "$name", "constructor": 1 }'), JSON.parse('{ "_id": "p1", "__proto__": "会计" }')],
  ])('rows have the fields that the request names: %j', async (projectObj, expected) => {
    const { data } = await ask({ tbname: 'T_position', projectObj: projectObj as Datar['projectObj'] })
    // The entries are compared as JSON text so that an own field named `__proto__` counts like any
    // other. Sorting them makes the order of the fields irrelevant.
    expect(JSON.stringify(sorted(data![0]))).toBe(JSON.stringify(sorted(expected)))
  })
})

const sorted = (doc: Doc) => Object.entries(doc).sort(([a], [b]) => (a < b ? -1 : 1))

describe('joins', () => {
  // `lookArr` and `proArr` are paired by position, and each join sees only what the projection
  // before it has kept. For s1, 'p1' finds the position, whose 'w1' finds the wage; the wage's id
  // finds d1 and d2, and their products o1 and o2 become `otherWage`. Removing a field from an
  // early projection therefore breaks the later joins.
  const chain: Partial<Datar> = {
    tbname: 'T_staff',
    matchObj: { gid: 'g1' },
    lookArr: [
      { from: 'T_position', localField: 'position_fid', foreignField: '_id', as: 'quote' },
      { from: 'T_wage', localField: 'position_fid.wage_fid', foreignField: '_id', as: 'quote1' },
      { from: 'T_wageDetail', localField: 'wage_fid._id', foreignField: 'sid', as: 'detail' },
      { from: 'T_otherWage', localField: 'detail.productId', foreignField: '_id', as: 'quote2' },
    ],
    proArr: [
      { name: 1, position_fid: { $arrayElemAt: ['$quote', 0] } },
      {
        name: 1,
        position_fid: 1,
        wage_fid: { $arrayElemAt: ['$quote1', 0] },
        attendance_fids: '$position_fid.attendance_fids',
      },
      { name: 1, wage_fid: 1, attendance_fids: 1, detail: { productId: 1 } },
      { name: 1, 'wage_fid.name': 1, attendance_fids: 1, 'detail.productId': 1, otherWage: '$quote2' },
    ],
  }

  test('joins follow one another, each with its projection', async () => {
    const { data } = await ask(chain)
    // The inner objects have no `_id`, because only the outermost level adds it by itself. s2 has
    // no position, so the fields made from one are missing, while its joined lists are present but
    // empty.
    expect(data).toEqual([
      {
        _id: 's1',
        name: '张',
        wage_fid: { name: '月薪' },
        attendance_fids: ['c1'],
        detail: [{ productId: 'o1' }, { productId: 'o2' }],
        otherWage: [
          { _id: 'o1', name: '餐补' },
          { _id: 'o2', name: '车补' },
        ],
      },
      { _id: 's2', name: '李', detail: [], otherWage: [] },
    ])
  })

  test('each join takes one query for all rows', async () => {
    let queries = 0
    const counting = { ...db, query: (statement: any) => (queries++, db.query<any>(statement)) }
    await read(counting, { M_action: 'ChaXun', ...chain } as Datar, async () => ({ rows: {} }))
    // One query reads the staff and one serves each of the four joins. With a query for each row
    // the number would grow with the staff.
    expect(queries).toBe(5)
  })

  // `as` equals `localField` here, so the list of joined records overwrites the id. The join must
  // have read the id by then.
  test('a join may put the joined records in place of the ids that name them', async () => {
    const lookupObj = { from: 'T_otherWage', localField: 'productId', foreignField: '_id', as: 'productId' }
    const { data } = await ask({
      tbname: 'T_wageDetail',
      matchObj: { _id: 'd1' },
      lookupObj,
      projectObj: { productId: 1 },
    })
    expect(data).toEqual([{ _id: 'd1', productId: [{ _id: 'o1', name: '餐补' }] }])
  })

  test('a request can pick fields of joined records, and rename these fields', async () => {
    const lookupObj = { from: 'T_position', localField: 'position_fid', foreignField: '_id', as: 'quote' }
    const projectObj = { 'quote.name': 1, wages: '$quote.wage_fid' } as const
    const { data } = await ask({ tbname: 'T_staff', matchObj: { _id: 's1' }, lookupObj, projectObj })
    // `wages` is computed from the joined record before `quote` is cut down to `name`. For this
    // the join has to load `wage_fid` too: `needsIn` gives no list of fields when the projection
    // contains a value that starts with `$quote`.
    expect(data).toEqual([{ _id: 's1', quote: [{ name: '会计' }], wages: ['w1'] }])
  })

  test('a join brings only rows and fields that the reader may see', async () => {
    const lookupObj = { from: 'T_position', localField: 'position_fid', foreignField: '_id', as: 'quote' }
    const request = {
      tbname: 'T_staff',
      matchObj: { _id: 's1' },
      lookupObj,
      projectObj: { quote: 1, seen: '$quote.token' },
    }
    const joined = async (view: View) => (await ask(request, { T_position: view })).data![0]
    // `seen` is an empty list and not missing: a path through a list yields the values found in
    // its elements, and here no element shows a `token`.
    expect(await joined({ rows: {}, shows: (field) => field === 'name' })).toEqual({
      _id: 's1',
      quote: [{ _id: 'p1', name: '会计' }],
      seen: [],
    })
    // A view with `rows: false` shows no record at all. The other view asks for g2, and the
    // position has no `gid`, so it doesn't match either. The join then yields an empty list
    // instead of failing.
    for (const rows of [false, { gid: 'g2' }] as const) expect((await joined({ rows })).quote).toEqual([])
    // a user can't find out the value of a hidden field by joining on it
    const guess = { ...lookupObj, localField: 'name', foreignField: 'token' }
    const hidden = { T_position: { rows: {}, shows: (field: string) => field !== 'token' } }
    expect(
      (await ask({ ...request, lookupObj: guess, matchObj: {}, projectObj: { quote: 1 } }, hidden)).data![0].quote,
    ).toEqual([])
  })
})

describe('hidden fields and records', () => {
  const views = { T_outProduct: { rows: { gid: 'g2' }, shows: (field: string) => field !== 'secret' } }

  test('a field that the user may not see seems to be missing, wherever his request names it', async () => {
    const rows = async (datar: Partial<Datar>) => (await ask(datar, views)).data
    expect(await rows({ projectObj: { amount: 1, secret: 1, copy: '$secret' } })).toEqual([{ _id: 'z', amount: 999 }])
    expect(await rows({ matchObj: { secret: 'k' } })).toEqual([])
    // The second branch names record a, which is outside g2. The condition of the view is joined
    // to the whole filter with "and", so `$or` can't widen what the user sees.
    expect(await rows({ matchObj: { $or: [{ secret: { $regex: 'k' } }, { 'secret.x': null, _id: 'a' }] } })).toEqual([])
    // A hidden field acts like a missing one, and a missing value differs from 'k'. So z is found,
    // just as it would be without a secret.
    expect(await rows({ matchObj: { secret: { $ne: 'k' } }, projectObj: { _id: 1 } })).toEqual([{ _id: 'z' }])
    // Grouping by the hidden field puts z into the group null, and its pushed copy of the field is
    // left out.
    expect(await rows({ M_action: 'ChaXunFL', groupColName: 'secret', pushObj: { s: '$secret' } })).toEqual([
      { _id: null, students: [{}] },
    ])
    expect(await rows({ M_action: 'Max', projectObj: { secret: 1 } })).toEqual([{ _id: 'z' }])
  })

  test('what the reader may not see is not counted, summed or grouped', async () => {
    const hidden = { T_outProduct: { rows: { gid: 'g2' }, shows: (field: string) => field !== 'amount' } }
    // z still counts as a record, but its amount of 999 adds nothing to the sum.
    expect(await ask({ M_action: 'ChaXunCount' }, hidden)).toEqual({ total: 1, summation: 0, sumquantity: 0 })
    const nothing = { T_outProduct: { rows: false as const } }
    expect(await ask({ M_action: 'ChaXunCount' }, nothing)).toEqual({ total: 0, summation: 0, sumquantity: 0 })
    expect(await ask({ M_action: 'ChaXunFLSUM', pushObj: { n: { $sum: 1 } } }, nothing)).toEqual({
      data: [],
      affectedDocs: 0,
    })
  })
})

describe('counts', () => {
  // All five records of g1 give 15 + 100.1 + 3 + 0.2 = 118.3: a counts with its due amount of 15
  // instead of 20, and the 'x' of e adds nothing. Groups have only the pushed `amount`, so there a
  // counts with 20 and the sum is 123.3. Page 2 of the single-record groups holds c and a, hence 3
  // + 20 = 23.
  test.each<[string, Partial<Datar>, object]>([
    ['add up `dueAmount`, or `amount` in records without it', {}, { total: 5, summation: 118.3, sumquantity: 2 }],
    ['are 0 if no record is found', { matchObj: { gid: 'nobody' } }, { total: 0, summation: 0, sumquantity: 0 }],
    ['stop at the end of the requested page', { page: 1, pageSize: 2 }, { total: 2, summation: 100.3, sumquantity: 0 }],
    [
      'leave out the first page if the second is requested',
      { page: 2, pageSize: 4 },
      { total: 1, summation: 0, sumquantity: 0 },
    ],
    [
      'with groups tell how many groups there are',
      { pushObj: { _id: '$supplier', amount: { $sum: '$amount' } }, page: 1, pageSize: 500 },
      { total: 3, summation: 123.3, sumquantity: 0 },
    ],
    [
      'leave out the first page even if each record is a group of its own',
      { pushObj: { _id: '$_id', amount: { $first: '$amount' } }, page: 2, pageSize: 2 },
      { total: 2, summation: 23, sumquantity: 0 },
    ],
  ])('counts %s', async (_, datar, expected) => {
    expect(await ask({ M_action: 'ChaXunCount', matchObj: { gid: 'g1' }, ...datar })).toEqual(expected)
  })

  // a quantity that is no number counts as 0; a due amount that is no number is replaced by the amount
  test.each([
    [
      ['5', '0.10', '.5', '5.', '-5', ' 5\n', '1e3', 5, -0.1, 1e60],
      [5, 0.1, 0.5, 5, -5, 5, 1000, 5, -0.1, 1e60],
    ],
    [['', ' ', '.', '1.2.3', '5元', '1,200', 'NaN', '0x10', '1_000', '9'.repeat(51), null, true, ['5'], { n: 5 }], []],
  ])('a count knows which of these values are numbers: %j', async (values, numbers) => {
    // Each value gets a record and a count of its own, so one wrong sum can't hide behind another.
    // '5.' fits the pattern for a plain cast, while '.5', '-5' and '1e3' are left to `num`. The 51
    // nines are digits, too, but exceed the limit of 50 bytes, and `num` must refuse them as text
    // although it accepts the number 1e60.
    const records = values.map((value) => ({ gid: 'sums', dueAmount: value, amount: '7', quantity: value }))
    const { ids } = await insert(db, 'T_otherWage', records)
    const found = await Promise.all(
      ids.map((_id) => ask({ M_action: 'ChaXunCount', tbname: 'T_otherWage', matchObj: { _id } })),
    )
    expect(found).toEqual(
      values.map((_, i) => ({ total: 1, summation: numbers[i] ?? 7, sumquantity: numbers[i] ?? 0 })),
    )
  })
})

describe('groups', () => {
  test('groups collect their records, oldest first', async () => {
    const { data } = await ask({
      M_action: 'ChaXunFL',
      matchObj: { gid: 'g1', supplier: { $ne: null } },
      groupColName: 'supplier',
      pushObj: { _id: '$_id', used: '$used' },
    })
    // Inside 乙, d with the date 2000 precedes b with 3000. b has no `used`, so its entry lacks the
    // field. The filter has already removed e, which has no supplier.
    expect(data).toEqual([
      { _id: '乙', students: [{ _id: 'd', used: 1 }, { _id: 'b' }] },
      { _id: '甲', students: [{ _id: 'a' }, { _id: 'c' }] },
    ])
  })

  test('groups give totals, the largest first', async () => {
    const { data } = await ask({
      M_action: 'ChaXunFLSUM',
      matchObj: { gid: 'g1' },
      sortText: 'amount',
      pushObj: {
        _id: '$supplier',
        p_ids: { $sum: 1 },
        amount: { $sum: '$amount' },
        type: { $first: '加工款' },
        outNumber: { $first: '$outNumber' },
        newest: { $last: '$amount' },
        startDate: { $min: '$register_date' },
        endDate: { $max: '$register_date' },
        lastNumber: { $max: '$outNumber' },
        data: { $push: { amount: '$amount' } },
      },
    })
    expect(data!.map(({ _id, amount, p_ids }) => [_id, amount, p_ids])).toEqual([
      ['乙', 100.3, 2],
      ['甲', 23, 2],
      [null, 0, 1],
    ])
    // `$first` and `$last` go by date: d is the older record and gives `outNumber`, b gives
    // `newest`. `$max` compares document numbers as text, where SPCK2507 beats SPCK2506 although
    // b's number is longer; the action `Max` decides the other way. `$push` keeps the text '0.2'
    // as stored, while `endDate` turns '3000' into a number.
    expect(data![0]).toEqual({
      _id: '乙',
      p_ids: 2,
      amount: 100.3,
      type: '加工款',
      outNumber: 'SPCK25071001',
      newest: 100.1,
      startDate: 2000,
      endDate: 3000,
      lastNumber: 'SPCK25071001',
      data: [{ amount: '0.2' }, { amount: 100.1 }],
    })
  })

  test('a group with a field that is no total is refused', async () => {
    // Apart from `_id`, a field of these groups needs a known operator such as `$sum`. A bare
    // '$amount' is refused here, although `ChaXunFL` accepts such a value for the records it
    // collects.
    for (const total of ['$amount', { $where: 1 }, 7]) {
      const asked = ask({ M_action: 'ChaXunFLSUM', pushObj: { _id: '$supplier', total } })
      await expect(asked).rejects.toMatchObject({ status: 400 })
    }
  })
})

test('the greatest document number is the longest one, so that numbering runs on after 9999', async () => {
  const greatest = async (matchObj: object, field = 'outNumber') =>
    (await ask({ M_action: 'Max', matchObj: { gid: 'g1', ...matchObj }, projectObj: { [field]: 1, register_date: 1 } }))
      .data!
  // The number of b has 13 characters and that of d only 12, so b wins although plain text order
  // would put d first. `register_date` is merely returned along with it: the action compares by
  // the first requested field other than `register_date` and `_id`.
  expect(await greatest({})).toEqual([{ _id: 'b', outNumber: 'SPCK250610000', register_date: '3000' }])
  expect((await greatest({ _id: { $ne: 'b' } }))[0].outNumber).toBe('SPCK25071001')
  expect((await greatest({ amount: { $gt: 0 } }, 'amount'))[0].amount).toBe(100.1)
})

test('an unknown action is refused', async () => {
  // Every plain object inherits `constructor`, so looking up the action without checking for an
  // own key would find a function and call it.
  await expect(ask({ M_action: 'constructor' as any })).rejects.toMatchObject({ status: 400 })
})
