/*
 * Checks that names and numbers stay unique within a company when records are added at the same
 * moment, sent twice, edited or pasted as a list, and that taken numbers are replaced by free
 * ones. The columns for the first test come from the app's own table definitions, so a column
 * newly marked `isNoRepeat` is tested without a change here. Records stay in the shared world from
 * test to test, so new tests need names and numbers that are not used yet.
 */
import { beforeAll, expect, test } from 'vitest'
import { places } from '#app/tables.ts'
import { RECORD_KEY, type Doc } from '#model/request.ts'
import { count } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { Office, type Person, type World } from './testing.ts'

let world: World, boss: Person, gid: string, other: string
beforeAll(async () => {
  world = await testServer()
  boss = await world.person('boss')
  gid = await world.foundCompany(boss, '甲公司')
  other = await world.foundCompany(boss, '乙公司')
})

const unique = places.flatMap(({ data: { tbname, tb_options } }) =>
  (tb_options?.columns ?? []).flatMap(({ id, title, funs }) =>
    funs?.some(({ name }) => name === 'isNoRepeat') ? [[title, tbname, id] as const] : [],
  ),
)

test.each(unique)('if users save the same %s at the same moment, only one record is stored', async (_, tbname, id) => {
  const add = (value: string, more: Doc = {}) =>
    boss.ask(tbname, 'TianJia', { contentObj: { gid, [id]: value, ...more } })
  // Two of the three are meant to fail, and `Promise.all` would stop at the first failure. Which
  // one wins is open, hence the sorted statuses.
  const tries = await Promise.allSettled([1, 2, 3].map(() => add('重名')))
  expect(tries.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected', 'rejected'])
  expect(await count(world.db, tbname, { gid, [id]: '重名' })).toBe(1)

  // the server refuses neither a record that the phone sends twice, nor several records in which this field is empty
  const [first, again] = [await add('别名', { [RECORD_KEY]: id }), await add('别名', { [RECORD_KEY]: id })]
  expect(again.id).toBe(first.id)
  // Blank values are skipped by the check, so even two at once are stored.
  await Promise.all([add(''), add('')])
  const change = (contentObj: Doc) => boss.ask(tbname, 'XiuGai', { matchObj: { _id: first.id, gid }, contentObj })
  await expect(change({ [id]: '重名' })).rejects.toThrow('重名 已存在，不能重复')
  // Sending a record's own unchanged value along with another change is no repeat.
  await change({ [id]: '别名', remark: '改' })
  // The rule holds per company: the same name is free in the second one.
  await boss.ask(tbname, 'TianJia', { contentObj: { gid: other, [id]: '重名' } })
})

test('a pasted list is refused as a whole if names in it are taken or repeated; the message lists all these names', async () => {
  const list = (...names: string[]) => names.map((nickname) => ({ gid, nickname }))
  const add = (...names: string[]) => boss.ask('T_groupBook', 'TianJia', { contentObj: list(...names) })
  await add('木棉', '云朵')
  const refusalOf = (name: string) => `公司简称 ${name} 已存在，不能重复`
  // Two names are taken already and 竹风 occurs twice in the list itself, yet it is reported once.
  // The messages follow the order of the list.
  await expect(add('云朵', '山茶', '木棉', '竹风', '竹风')).rejects.toThrow(
    ['云朵', '木棉', '竹风'].map(refusalOf).join('\n'),
  )
  // 山茶 was free, but it must not be stored either.
  expect(await count(world.db, 'T_groupBook', { gid, nickname: { $in: ['山茶', '竹风'] } })).toBe(0)
})

test('two wage schemes can’t have the same name', async () => {
  const office = new Office(world, boss, gid)
  const scheme = () => office.new({ name: '计件', detail: [{ productId: 'a' }] })
  const first = scheme()
  await office.save('T_wage', first)
  await expect(office.save('T_wage', scheme())).rejects.toThrow('409 待遇名称 计件 已存在，不能重复')
  // The first scheme is saved again under its own name, which must not count as taken.
  await office.save('T_wage', first)
})

test('a new record whose number is taken gets the next free one, and keeps it when the phone sends the record again', async () => {
  const contentObj = { gid, name: '小满', jobNum: '1001', form_numbers: ['jobNum'] }
  const add = (key: string) => boss.ask('T_staff', 'TianJia', { contentObj: { ...contentObj, [RECORD_KEY]: key } })
  // 1001 is still free, so the answer has no `data` with a replaced number.
  expect(await add('one')).not.toHaveProperty('data')
  // The second round repeats the same key and must return 1002 again, not take 1003.
  for (const _ of [1, 2]) expect(await add('two')).toMatchObject({ data: [{ jobNum: '1002' }] })
})

test('records that are stored together get a number each, and get the same ones when they are sent again', async () => {
  await boss.ask('T_staff', 'TianJia', { contentObj: { gid, name: '林小雨', jobNum: '1003' } })
  const staff = (name: string, more: Doc = {}) => ({ gid, name, [RECORD_KEY]: name, form_numbers: ['jobNum'], ...more })
  const contentObj = [staff('周立夏'), staff('陈秋白'), staff('许冬青', { jobNum: '1005' }), staff('何春分')]
  const { ids } = await boss.ask('T_staff', 'TianJia', { contentObj })
  expect(await boss.ask('T_staff', 'TianJia', { contentObj })).toMatchObject({ ids })
  const stored = await Promise.all(ids!.map((_id) => world.stored('T_staff', _id)))
  const numbers = stored.map((one) => one!.jobNum)
  expect(numbers[2]).toBe('1005')
  // Four new numbers and the earlier 1003 make five different ones, so no assigned number collides
  // with 1003 or with the typed 1005.
  expect(new Set([...numbers, '1003']).size).toBe(5)

  const structure = ['云朵', '云端'].map((structureName) => ({ gid, structureName, form_numbers: ['structureNumber'] }))
  const departments = await boss.ask('T_structure', 'TianJia', { contentObj: structure })
  const codes = await Promise.all(departments.ids!.map((_id) => world.stored('T_structure', _id)))
  // Both names have the initials YD, so only the counter keeps the codes apart.
  expect(codes.map((one) => one!.structureNumber)).toEqual(['YD00', 'YD01'])
})
