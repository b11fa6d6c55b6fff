import { beforeAll, expect, test } from 'vitest'
import { chinaTime, turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { letterCodes } from './number-candidates.ts'
import type { Person, World } from './testing.ts'

let world: World, boss: Person, gid: string

beforeAll(async () => {
  turnClock(chinaTime(2025, 6, 5))
  world = await testServer()
  boss = await world.person('boss')
  gid = await world.foundCompany(boss, '甲公司')
})

const next = async (tbname: string, field: string, record: Doc = {}, { by = boss, ...more }: Doc = {}) =>
  (await world.post('nextNumber', { tbname, gid, field, record, ...more }, by.token)).body

test('a new delivery gets the next delivery number and its customer’s next order number; a new worker gets the staff’s next job number', async () => {
  const partner = { _id: 'paper', gid, groupCode: 'ABC01' }
  await insert(world.db, 'T_groupBook', [partner])
  expect(await next('T_outProduct', 'outNumber')).toEqual({ number: 'SPCK25061001', isMade: true })
  const delivery = { gid, outNumber: 'SPCK25051009', orderNums: 'ABC01-1002', supplier_fid: 'paper' }
  await insert(world.db, 'T_outProduct', [delivery])
  expect(await next('T_outProduct', 'outNumber')).toMatchObject({ number: 'SPCK25061010' })
  // The customer has one order, number 1002, as if 1001 had been deleted. The next number is 1003, not 1002 again.
  expect(await next('T_outProduct', 'orderNums', { supplier_fid: 'paper' })).toMatchObject({ number: 'ABC01-1003' })
  expect(await next('T_outProduct', 'orderNums')).toEqual({ isMade: false })
  await insert(world.db, 'T_staff', [{ gid, jobNum: 1001 }])
  expect(await next('T_staff', 'jobNum')).toMatchObject({ number: '1002' })
})

test.each([
  ['生产部', ['SCB0'], [], 'SCB1'],
  ['生产科', ['SCK0'], ['SCK1'], 'SCK2'],
  ['市场营销部', letterCodes('SCYXB', 4), [], 'SCYX0'],
  ['财务', letterCodes('CW', 4), ['CW000'], 'CW001'],
  ['abc', [], [], undefined],
])(
  'the code of a new department is made of the initials of its Chinese name: %s',
  async (structureName, stored, taken, number) => {
    await insert(
      world.db,
      'T_structure',
      stored.map((structureNumber) => ({ gid, structureNumber })),
    )
    expect((await next('T_structure', 'structureNumber', { structureName }, { taken })).number).toBe(number)
  },
)

test.each([
  ['a condition in place of a customer', 'orderNums', { supplier_fid: { $ne: '' } }, {}, { isMade: false }],
  ['records in place of names', 'remark', { supplier: { word: 1 } }, { taken: [{ word: 1 }] }, { isMade: false }],
  [
    'a code of a thousand million letters',
    'remark',
    { supplier: '松' },
    { param: { len: 1e9 } },
    { number: `S${'0'.repeat(49)}` },
  ],
])(
  'a hand-made request for a number learns nothing, and costs little: %s',
  async (_, field, record, more: Doc, answer) => {
    await insert(world.db, 'T_groupBook', [{ gid, groupCode: 'XYZ01' }])
    const param = { codeCnName: '客户', ...more.param }
    expect(await next('T_outProduct', field, record, { ...more, param })).toMatchObject(answer)
  },
)

test('a user gets numbers only for records that he may write, and learns nothing of hidden records', async () => {
  const [clerk, stranger] = [await world.person('clerk'), await world.person('stranger')]
  await world.employ(boss, gid, clerk, { T_outProduct: { look: false, add: true }, T_staff: {} })
  expect(await next('T_outProduct', 'outNumber', {}, { by: clerk })).toHaveProperty('number')
  await insert(world.db, 'T_outProduct', [{ gid, remark: 'SZ' }])
  const code = (by: Person) =>
    next('T_outProduct', 'remark', { supplier: '松针' }, { by, param: { codeCnName: '客户', len: 2 } })
  expect([(await code(boss)).number, (await code(clerk)).number]).toEqual(['S0', 'SZ'])
  expect(await next('T_staff', 'jobNum', {}, { by: clerk })).toMatchObject({ msg: '权限不足' })
  expect(await next('T_outProduct', 'outNumber', {}, { by: stranger })).toMatchObject({ msg: '权限不足' })
})
