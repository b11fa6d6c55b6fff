/*
 * Checks on a test server that a person and his clock punches stay together when his number
 * changes, when he is deleted, when a machine's file comes in again and when two requests run at
 * once. Requests go through `boss.ask`, as a user sends them, while `insert` puts records straight
 * into the store. The import test founds a company of its own, and the others share the one from
 * `beforeAll`.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Doc } from '#model/request.ts'
import { find, insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

let world: Awaited<ReturnType<typeof testServer>>
let boss: Awaited<ReturnType<typeof world.person>>
let gid: string

const hire = async (name: string, jobNum: string) =>
  (await boss.ask('T_staff', 'TianJia', { contentObj: { gid, name, jobNum, state: '1' } })).id!
const change = (_id: string, contentObj: Doc) => boss.ask('T_staff', 'XiuGai', { matchObj: { _id, gid }, contentObj })
const remove = (_id: string) => boss.ask('T_staff', 'ShanChu', { matchObj: { _id, gid } })

beforeAll(async () => {
  world = await testServer()
  boss = await world.person('周')
  gid = await world.foundCompany(boss, '纸鸢盒业')
})

test('a person whose staff number changes keeps his clock punches, and gets none of a colleague’s', async () => {
  const [me, other] = [await hire('罗', '0112'), await hire('孟', '0113')]
  const punch = (jobNum: unknown, more: Doc = {}) => ({ gid, jobNum, attTime: 1, ...more })
  await insert(world.db, 'T_attData', [
    punch(112),
    punch('0112', { jobNum_fid: me }),
    punch('112', { jobNum_fid: other }),
    punch(113),
    { ...punch(112), gid: 'elsewhere' },
  ])
  // The colleague holds '0113', so '113' is taken: zeros in front don't make another number.
  await expect(change(me, { jobNum: '113' })).rejects.toThrow('不能重复')
  await expect(change(me, { jobNum: '' })).rejects.toThrow('罗已有考勤数据，工号不能为空')
  await change(me, { jobNum: '0500', name: '罗' })
  // This reads the whole table without a filter, so it has to run before other tests store
  // punches.
  const numbers = (await find(world.db, 'T_attData', {})).map(({ jobNum }) => String(jobNum)).sort()
  // The two '0500' are the punch of this company that names nobody and the one that names `me`.
  // The '112' of the colleague, the '112' of the other company and the '113' stay as they were.
  expect(numbers).toEqual(['0500', '0500', '112', '112', '113'])
  // the form was opened before the worker got his new number
  const { id } = await boss.ask('T_attData', 'TianJia', { contentObj: punch('0112', { jobNum_fid: me }) })
  expect(await world.stored('T_attData', id!)).toMatchObject({ jobNum: '0500' })
})

// The last item of a row is a function, because the person's `_id` exists only once the test runs.
test.each<[string, string, (_id: string) => Doc]>([
  ['piece work', 'T_work', (supplier_fid) => ({ supplier_fid })],
  ['a claim', 'T_declareMoney', (supplier_fid) => ({ supplier_fid })],
  ['a loan', 'T_lendMoney', (supplier_fid) => ({ supplier_fid })],
  ['leave', 'T_holiday', (supplier_fid) => ({ supplier_fid })],
  ['an attendance line', 'T_attendanceDetail', (productId) => ({ productId })],
  ['a pay line', 'T_salaryDetail', (productId) => ({ productId })],
  ['a punch from an attendance machine', 'T_attData', () => ({ jobNum: 777 })],
  ['a punch entered by hand', 'T_attData', (jobNum_fid) => ({ jobNum: '1', jobNum_fid })],
])('a person can’t be deleted while a record names him: %s', async (_, tbname, naming) => {
  // Each row hires under the same number. That works because the row before has deleted its person
  // at the end.
  const _id = await hire('沈', '0777')
  const stranger = await hire('过客', '')
  const { ids } = await insert(world.db, tbname, [{ gid, ...naming(_id) }])
  await expect(remove(_id)).rejects.toThrow('409 不能删除已经被使用的记录，请将状态改为“离司”')
  // With two people in one request, the refusal has to begin with the name of the one in use.
  const both = boss.ask('T_staff', 'ShanChu', { matchObj: { _id: { $in: [_id, stranger] }, gid } })
  await expect(both).rejects.toThrow('409 沈：')
  await remove(stranger)
  await boss.ask(tbname, 'ShanChu', { matchObj: { _id: ids[0], gid } })
  await remove(_id)
  expect(await world.stored('T_staff', _id)).toBeUndefined()
})

test('when one user deletes a person while another enters a punch for him, one of them is refused', async () => {
  const turns = Array.from({ length: 8 }, async (_, at) => {
    const jobNum = `9${at}0`
    const _id = await hire('临', jobNum)
    const punch = { gid, jobNum, jobNum_fid: _id, attTime: 1 }
    const outcomes = await Promise.allSettled([boss.ask('T_attData', 'TianJia', { contentObj: punch }), remove(_id)])
    // If the punch comes first, the deletion finds it and is refused. If the deletion comes first,
    // the punch names a person who is gone. Both orders are right, so only the number of successes
    // is checked.
    expect(outcomes.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
  })
  await Promise.all(turns)
})

test('a machine’s file that is imported twice, or by two users at once, adds its punches once', async () => {
  const gid = await world.foundCompany(boss, '打卡公司')
  const { id: jobNum_fid } = await boss.ask('T_staff', 'TianJia', { contentObj: { gid, name: '沈', jobNum: '0061' } })
  const at = (attTime: number) => ({ gid, jobNum: '61', jobNum_fid, attTime })
  await boss.ask('T_attData', 'TianJia', { contentObj: { gid, jobNum: 61, attTime: 1 } })
  const send = (times: number[], who = boss) => who.ask('T_attData', 'TianJia', { contentObj: times.map(at) })
  const both = await Promise.all([send([1, 2, 3]), send([1, 2, 3])])
  // Time 1 is stored already, under the number 61. Whichever import comes first adds 2 and 3, and
  // the other adds nothing.
  expect(both.map(({ ids }) => ids!.length).sort()).toEqual([0, 2])
  expect((await send([3, 4])).ids).toHaveLength(1)
  const stranger = await world.person('stranger')
  // Time 4 is stored and 5 is new, but both get the same refusal, so a stranger can't find out
  // which punches exist.
  for (const time of [4, 5]) await expect(send([time], stranger)).rejects.toThrow('403')
})
