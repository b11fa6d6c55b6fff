/*
 * Sends writes on staff records and positions through a test server, and checks which ones a user
 * with edit rights may make when they touch his own rights. One company, its founder `boss` and
 * the well-paid position `top` are set up once and shared by the tests, so each test employs a
 * fresh person to act. Refused writes are also checked for what they leave behind: no pay run
 * becomes readable, and a position stays as it was.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import type { Datar, Doc } from '#model/request.ts'
import { NO_RIGHTS, RIGHTS_CHANGES } from '#model/rights.ts'
import { insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

type World = Awaited<ReturnType<typeof testServer>>
type Person = Awaited<ReturnType<World['person']>>

const all = { look: true, add: true, edit: true, del: true }

let world: World, boss: Person, gid: string
/** `top` is a position that may see the pay runs. `chief` is the staff record of the worker who holds it. */
let top: string, chief: string

beforeAll(async () => {
  world = await testServer()
  boss = await world.person('boss')
  gid = await world.foundCompany(boss, '纸鸢盒业')
  // The right on `T_salary` is given here, so the position read from this staff record on the next
  // line is one that opens the pay runs.
  chief = await world.employ(boss, gid, await world.person('chief'), { T_salary: all })
  top = (await world.stored('T_staff', chief))!.position_fid
  // Without a stored pay run, the empty answer expected after each refused attempt would prove
  // nothing.
  await insert(world.db, 'T_salary', [{ gid, uid: boss.uid, amount: 900 }])
})

/**
 * Employs a new person with full rights on `T_staff` but none given on `T_salary`. `own` is his
 * staff record as stored, so the cases can copy its `name_fid` and `_id`.
 */
async function clerkNamed(name: string) {
  const clerk = await world.person(name)
  const _id = await world.employ(boss, gid, clerk, { T_staff: all })
  return { clerk, _id, own: (await world.stored('T_staff', _id))! }
}

type Write = [M_action: Datar['M_action'], rest: Partial<Datar>]
/**
 * One record goes out as an object, several as an array. The server takes an array as an imported
 * list, which keeps its own `register_date`, so the case with the date 5 needs two records.
 */
const add = (...contentObj: Doc[]): Write => [
  'TianJia',
  { contentObj: contentObj.length > 1 ? contentObj : contentObj[0]! },
]
/**
 * The `gid` is always in the filter, so `change({}, …)` aims at all records of the company.
 */
const change = (matchObj: Doc, contentObj: Doc): Write => ['XiuGai', { matchObj: { gid, ...matchObj }, contentObj }]
const remove = (matchObj: Doc): Write => ['ShanChu', { matchObj: { gid, ...matchObj } }]

interface Way {
  own: Doc
  /** An older record of the user, with more rights. */
  former: string
  /** A colleague's record with the same position: the user must not read his pay. */
  colleague: string
}
/**
 * The user's `name_fid` makes the record his own, and `position_fid` is `top` unless `more`
 * replaces it.
 */
const entry = (own: Doc, more: Doc = {}) => ({ gid, name: '甲', name_fid: own.name_fid, position_fid: top, ...more })

// Each case is a function, because the ids it needs exist only once the test has stored the
// records.
test.each<[string, (way: Way) => Write]>([
  ['adds a second staff record for himself', ({ own }) => add(entry(own, { state: '1' }))],
  ['adds a second staff record for himself, as not yet employed', ({ own }) => add(entry(own, { state: '0' }))],
  [
    'adds a second staff record for himself in a list, with an earlier date',
    ({ own }) => add({ gid, name: '乙' }, entry(own, { state: '1', register_date: 5 })),
  ],
  ['changes his own record', ({ own }) => change({ _id: own._id }, { position_fid: top })],
  ['changes all records', () => change({}, { position_fid: top })],
  // without a position, he could see tables that his position hides
  ['gives up his position', ({ own }) => change({ _id: own._id }, { position_fid: '' })],
  ['takes over a colleague’s record', ({ own, colleague }) => change({ _id: colleague }, { name_fid: own.name_fid })],
  ['takes over his chief’s record', ({ own }) => change({ _id: chief }, { name_fid: own.name_fid })],
  [
    'brings back his former record',
    ({ former }) => change({ _id: former }, { state: '1', register_date: Date.now() + 5 }),
  ],
  ['brings back all his records', ({ own }) => change({ name_fid: own.name_fid }, { state: '1', register_date: 7 })],
  [
    'marks his chief’s record as the default, so that all other records lose their position',
    () => ['MoRen', { matchObj: { _id: chief, gid }, contentObj: { name_fid: 0, position_fid: 0 } }],
  ],
  ['adds a second position to his own', ({ own }) => change({ _id: own._id }, { $push: { position_fid: top } })],
])('a user who may edit staff records can’t promote himself: the server refuses it when he %s', async (name, way) => {
  const { clerk, own } = await clerkNamed(name)
  // The former record has state 3, which does not count as employed, so it gives no rights until a
  // case sets state 1. The colleague's record keeps the clerk's own position: taking it over
  // changes no position, and is noticed only because the record was not his before.
  const others = [entry(own, { state: '3', register_date: 3 }), { ...own, _id: '', name_fid: 'colleague' }]
  const [former, colleague] = (await insert(world.db, 'T_staff', others)).ids as [string, string]
  const [M_action, rest] = way({ own, former, colleague })
  // Different checks may stop an attempt, so 400, 403, 409 and 413 all count as a refusal.
  await expect(clerk.ask('T_staff', M_action, rest)).rejects.toThrow(/40[039]|413/)
  expect((await clerk.ask('T_salary', 'ChaXun', { matchObj: { gid } })).data).toEqual([])
})

test('a user who deletes his newer staff record does not get back the rights of the older one', async () => {
  const { clerk, _id, own } = await clerkNamed('twice')
  // Stored directly, as the server would refuse this record from the clerk. Once the newer record
  // is gone, this one decides: its position `top` is unchanged, but differs from the one that
  // decided before, hence the 409.
  await insert(world.db, 'T_staff', [entry(own, { state: '1', register_date: 3 })])
  const [M_action, rest] = remove({ _id })
  await expect(clerk.ask('T_staff', M_action, rest)).rejects.toThrow('409')
  // The older record alone blocks nothing: while the newer one still decides, ordinary changes
  // pass.
  await clerk.ask('T_staff', ...change({ _id }, { telphone: '13800000001' }))
})

// The counterpart of the refused cases. Records of other people may get `top`, and his own record
// may be sent whole, because its position stays the same. After he deletes himself, no record of
// his is left to compare.
test.each<[string, (own: Doc) => Write]>([
  ['hires for any position', () => add({ gid, name: '新', name_fid: 'somebody', position_fid: top, state: '1' })],
  ['brings staff from a file', () => add({ gid, name: '新' }, { gid, name: '旧', position_fid: top })],
  ['promotes a colleague', () => change({ _id: chief }, { position_fid: top, name: '首席' })],
  ['corrects his own number in the sheet', ({ _id }) => change({ _id }, { telphone: '13800000001' })],
  [
    'corrects his own number in the form, which also sends the other fields',
    (own) => change({ _id: own._id }, { ...own, telphone: '13800000002' }),
  ],
  ['leaves', ({ _id }) => change({ _id }, { state: '3' })],
  ['deletes himself', ({ _id }) => remove({ _id })],
])('a user who may edit staff records does his work: the server accepts it when he %s', async (name, work) => {
  const { clerk, own } = await clerkNamed(name)
  await clerk.ask('T_staff', ...work(own))
})

// Companies that the user founded are left out of the comparison of staff records, so his own new
// position is not looked at.
test('the founder may give himself any position', async () => {
  const { id } = await boss.ask('T_staff', ...add({ gid, name: '周', name_fid: boss.uid, state: '1' }))
  await boss.ask('T_staff', ...change({ _id: id }, { position_fid: top }))
  expect(await world.stored('T_staff', id!)).toMatchObject({ position_fid: top })
})

describe('users who may edit positions:', () => {
  const rightsIn = (tbname: string, more = {}) => ({ tbname, permission: { ...NO_RIGHTS, look: true, ...more } })
  // The starting rights of each clerk's position: enough to edit positions, and to look at wage
  // schemes.
  const keeping = [rightsIn('T_position', { edit: true }), rightsIn('T_wage')]

  test.each<[string, Doc, boolean]>([
    [
      'can’t add rights to his own position by sending only the changes',
      { [RIGHTS_CHANGES]: [rightsIn('T_salary')] },
      false,
    ],
    [
      'can’t add rights to his own position by sending the whole list of rights',
      { permission: [...keeping, rightsIn('T_staff', { add: true })] },
      false,
    ],
    ['can’t let his own position see the closed fields of staff', { [RIGHTS_CHANGES]: [rightsIn('T_staff')] }, false],
    [
      'may add a table to his own position if all staff can read it anyway',
      { [RIGHTS_CHANGES]: [rightsIn('T_outProduct')] },
      true,
    ],
    [
      'may give his own position other shifts, and fewer rights',
      { attendance_fids: [], permission: keeping.slice(0, 1) },
      true,
    ],
    ['may save his own position with unchanged rights', { jobName: '人事', [RIGHTS_CHANGES]: [] }, true],
  ])('a user who may edit positions %s', async (name, contentObj, may) => {
    const { clerk, own } = await clerkNamed(name)
    const _id = own.position_fid
    // The founder sets these rights, since the clerk's own position is the one being tested.
    await boss.ask('T_position', ...change({ _id }, { permission: keeping }))
    const before = await world.stored('T_position', _id)
    const changing = clerk.ask('T_position', ...change({ _id }, contentObj))
    if (may) return void expect(await changing).toEqual({ updated: 1 })
    await expect(changing).rejects.toThrow('409 不能给自己增加权限')
    // The rights are compared after the write has run, so a refusal must also undo what was
    // written.
    expect(await world.stored('T_position', _id)).toEqual(before)
    // The same content is accepted for `top`, which the clerk doesn't hold: what counts is whose
    // position gains the rights.
    await clerk.ask('T_position', ...change({ _id: top }, contentObj))
  })

  test('a user who may edit positions can’t open a wage scheme by adding it to his own position', async () => {
    const keeper = await world.person('keeper')
    // Without `look` on `T_wage`, a scheme named by his own position would be his only way to read
    // it.
    const staff = await world.employ(boss, gid, keeper, { T_position: { edit: true }, T_wage: { look: false } })
    const own = (await world.stored('T_staff', staff))!.position_fid
    const { id: wage_fid } = await boss.ask('T_wage', ...add({ gid, name: '首席', salary: 9000 }))
    const give = (_id: string) => keeper.ask('T_position', ...change({ _id }, { wage_fid }))
    await expect(give(own)).rejects.toThrow('409 不能给自己安排福利待遇')
    const known = (await keeper.ask('T_wage', 'ChaXun', { matchObj: { gid } })).data!
    // Collects each `salary` he can see, so the 9000 would show up here if the refused change had
    // opened the scheme.
    expect(known.flatMap(({ salary }) => salary ?? [])).toEqual([])
    await give(top)
    await boss.ask('T_position', ...change({ _id: own }, { wage_fid }))
    // The founder has added the scheme by now. Sending the same `wage_fid` again adds no new
    // reference, so the keeper can still save his position with another `jobName`.
    await keeper.ask('T_position', ...change({ _id: own }, { wage_fid, jobName: '人事部' }))
  })
})
