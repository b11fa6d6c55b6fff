/*
 * Follows the request for approval that the server files in `T_audit` when a worker saves leave, a
 * loan or a claim for money: whom it asks, that repeated saves add no second one, and that a later
 * change by the worker opens it again. `saving` builds a save, `send` posts it and `requests`
 * reads what was filed for the stored record. The tests share two companies and look up requests
 * by the id of the record, so they do not disturb each other.
 */
import { beforeAll, expect, test } from 'vitest'
import { CORRECTS_KEY, RECORD_KEY, type Doc } from '#model/request.ts'
import type { Person, World } from '#cloud/posting/testing.ts'
import { find, findOne, insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

let world: World, boss: Person, clerk: Person
let gid: string, elsewhere: string, managers: string[]

beforeAll(async () => {
  world = await testServer()
  ;[boss, clerk] = [await world.person('boss'), await world.person('clerk')]
  ;[gid, elsewhere] = [await world.foundCompany(boss, '甲公司'), await world.foundCompany(boss, '乙公司')]
  const manager = (company: string, name: string) => ({ gid: company, name, position: '店长', state: '1' })
  const staff = [manager(gid, '沈'), manager(gid, '林'), manager(elsewhere, '许')]
  // The third id is that of the manager in the other company. It is left out here, so the tests
  // fail if he is ever asked.
  const [first, second] = (await insert(world.db, 'T_staff', staff)).ids as [string, string]
  // The server is expected to name the manager who was entered last first.
  managers = [second, first]
  // The clerk may add but not edit. His corrections therefore succeed only through the key of an
  // earlier save.
  const mayAsk = { T_holiday: { add: true }, T_lendMoney: { add: true }, T_declareMoney: { add: true } }
  const own = await world.employ(boss, gid, clerk, mayAsk)
  const { position_fid } = (await world.stored('T_staff', own))!
  const contentObj = { supervisorName: '店长' }
  // The link between worker and approvers is this title: the clerk's position names '店长' as its
  // superior, and the managers hold that position. Without it he would have no manager to ask.
  await boss.ask('T_position', 'XiuGai', { matchObj: { _id: position_fid, gid }, contentObj })
})

const requests = (productId: string) => find(world.db, 'T_audit', { productId })

/**
 * Each call of `saving` gets a new key; sending the same result twice repeats one save.
 */
let keys = 0
/**
 * A record with a `detail` goes through `setSave`, the others through a plain add. An empty list
 * counts as a `detail` too, so a claim without lines takes the first way.
 */
function saving(tbname: string, record: Doc = {}) {
  const saveKey = `save ${++keys}`
  return record.detail
    ? { name: 'setSave', payload: { tbname, gid, saveKey, record } }
    : { name: 'ZSGC', payload: { tbname, M_action: 'TianJia', saveKey, contentObj: added(saveKey, record) } }
}
/**
 * A record can bring its own `gid`, which one test uses to write into the other company. The key
 * comes last, so no record can replace it.
 */
const added = (key: string, record: Doc) => ({ gid, ...record, [RECORD_KEY]: key })

async function send({ name, payload }: ReturnType<typeof saving>, more: Doc = {}, { token } = clerk) {
  const { status, body } = await world.post(name, { ...payload, ...more }, token)
  // The id is looked for in both places, since the two kinds of save are answered in different
  // forms.
  return { status, id: body.id ?? body.data?.id }
}

test.each([
  ['leave', 'T_holiday', '请假', {}],
  ['a loan', 'T_lendMoney', '借款', { amount: 30 }],
  [
    'a claim for money that is not spent yet',
    'T_declareMoney',
    '报销',
    { supplier: '韩', supplier_fid: 'k', detail: [] },
  ],
])(
  '%s is stored with one request for approval, even if the form sends the save again or asks what became of it',
  async (_, tbname, type, record) => {
    const save = saving(tbname, record)
    // Both saves run at the same time, so neither can rely on the other being finished.
    const [{ id }, second] = await Promise.all([send(save), send(save)])
    expect([id, second.id]).toEqual([expect.any(String), id])
    const filed = await requests(id)
    const empty = { startDate: '', staff: '', images: '', files: '', remark: '' }
    const times = { register_date: expect.any(Number), up_time: expect.any(Number) }
    const by = { uid: clerk.uid, gid, register_ip: '127.0.0.1' }
    // The managers come first and the founder last.
    const boss_ids = [...managers, boss.uid]
    expect(filed).toEqual([
      { _id: expect.any(String), productId: id, tbname, type, boss_ids, ...empty, ...times, ...by },
    ])
    // With `asks` the form only wants to know what became of the save; without it the whole save
    // is sent again. Both must give the id of the first one.
    for (const asks of [true, undefined]) expect(await send(save, { asks })).toEqual({ status: 200, id })
    expect(await requests(id)).toEqual(filed)
  },
)

test('a loan has one request for approval, even if an older app sends a second one', async () => {
  const { id: productId } = await send(saving('T_lendMoney'))
  const [filed] = await requests(productId)
  const request = { gid, productId, tbname: 'T_lendMoney', boss_ids: [boss.uid] }
  const known = await clerk.ask('T_audit', 'ChaXun', { matchObj: { productId } })
  expect(known.data).toMatchObject([{ _id: filed!._id }])
  const contentObj = { ...request, audit: '' }
  await clerk.ask('T_audit', 'XiuGai', { matchObj: { _id: filed!._id, gid }, contentObj })
  // The app has found the server's request and changed it, and now adds its own under the id of
  // the loan. Still only one may exist.
  await clerk.ask('T_audit', 'TianJia', { contentObj: { ...request, [RECORD_KEY]: productId } })
  expect(await requests(productId)).toHaveLength(1)
})

test.each([
  ['a user who learns late that his loan is stored can still correct it; the loan then waits for approval again', true],
  ['a corrected loan waits for approval again, even if the app sends the correction without the company’s id', false],
])('%s', async (_, saysWhose) => {
  const save = saving('T_lendMoney', { amount: 30 })
  const { id } = await send(save)
  const [{ _id }] = (await requests(id)) as [Doc]
  const answer = { audit: '1', cause: '同意', staff: '沈', startDate: 1 }
  await boss.ask('T_audit', 'XiuGai', { matchObj: { _id, gid }, contentObj: answer })
  // The key of the first save shows that the clerk corrects his own record, for which the right to
  // add is enough.
  const contentObj = { amount: 3000, [CORRECTS_KEY]: [save.payload.saveKey] }
  // Spreading `false` adds nothing, so in the second case the company is missing from the match.
  const matchObj = { _id: id, ...(saysWhose && { gid }) }
  const reply = await clerk.ask('T_lendMoney', 'XiuGai', { matchObj, contentObj })
  // The reply carries the new state, so the app can show at once that the loan waits again.
  expect(reply).toEqual({ updated: 1, data: [{ audit: '0' }] })
  // The same request is emptied and used again: its id stays, and the old answer is gone.
  expect(await requests(id)).toMatchObject([{ _id, audit: '', cause: '', staff: '', startDate: '' }])
})

test.each<[string, string, Doc, Doc, Doc]>([
  [
    'a granted loan waits for approval again when the worker raises the amount',
    'T_lendMoney',
    { amount: 30 },
    { amount: '40' },
    { amount: 3000 },
  ],
  [
    'granted leave waits for approval again when the worker makes it longer',
    'T_holiday',
    { endDate: 5 },
    { endDate: 6 },
    { endDate: 50 },
  ],
  [
    'a granted claim waits for approval again when the worker changes it',
    'T_declareMoney',
    { supplier: '韩', supplier_fid: 'k', detail: [] },
    { names: '打车' },
    { names: '机票' },
  ],
])('%s', async (_, tbname, record, byBoss, byWriter) => {
  const writer = await world.person(`writer of ${tbname}`)
  // This writer may edit, so his changes need no key of an earlier save.
  await world.employ(boss, gid, writer, { [tbname]: { add: true, edit: true } })
  const { id } = await send(saving(tbname, record), {}, writer)
  const [{ _id }] = (await requests(id)) as [Doc]
  const answer = { audit: '1', cause: '同意', staff: '沈', startDate: 1 }
  await boss.ask('T_audit', 'XiuGai', { matchObj: { _id, gid }, contentObj: answer })
  // Sends the whole stored record with the changes on top, as a form does. An empty change
  // therefore repeats the stored values, and the server has to compare them to see that nothing is
  // new.
  const change = async (who: Person, content: Doc) => {
    const contentObj = { ...(await world.stored(tbname, id)), ...content }
    if (!record.detail) return (await who.ask(tbname, 'XiuGai', { matchObj: { _id: id, gid }, contentObj })).data?.[0]
    // Each change is a save of its own and needs a new key, or it would pass for a repeat.
    const voucher = { tbname, gid, saveKey: `save ${++keys}`, record: { ...contentObj, detail: [] } }
    return (await world.post('setSave', voucher, who.token)).body.record
  }
  // the approval stays when the boss changes the record, and when the writer saves it without a change
  await change(boss, { ...byBoss, audit: '1' })
  await change(writer, {})
  expect(await requests(id)).toMatchObject([answer])
  expect(await change(writer, byWriter)).toMatchObject({ audit: '0' })
  expect(await requests(id)).toMatchObject([{ _id, audit: '', cause: '', staff: '', startDate: '' }])
  // The new values are stored although the approval is gone: a change is not held back until
  // someone agrees.
  expect(await world.stored(tbname, id)).toMatchObject({ ...byWriter, audit: '0' })
})

test('a user can’t choose who approves his request, and nobody is asked to approve a record that the server refuses', async () => {
  // All three fields come from the sender, and none of them may reach the request.
  const { id } = await send(saving('T_holiday', { boss_ids: ['friend'], productId: 'another', position: '员工' }))
  expect(await requests(id)).toMatchObject([{ productId: id, boss_ids: [...managers, boss.uid] }])
  // Counted after the first save, so that the refused ones below must leave the number as it is.
  const requestCount = (await find(world.db, 'T_audit', {})).length
  expect((await send(saving('T_holiday', { gid: elsewhere }))).status).toBe(403)
  const late = saving('T_holiday')
  // The form first asks about a save that never arrived and is told that it is gone. When the save
  // itself comes in afterwards, it must be refused as well, or the user would have a record that
  // he believes lost.
  for (const asks of [true, undefined]) expect((await send(late, { asks })).status).toBe(410)
  expect(await find(world.db, 'T_audit', {})).toHaveLength(requestCount)
})

test('the server asks nobody to approve a new customer, a claim for spent money, the founder’s leave or imported loans', async () => {
  // This line makes the claim one for money already spent; the claims above that need approval
  // have an empty `detail`.
  const line = { name: '打车', quantity: 1, unitPrice: 30, unit: '次' }
  const claimForSpentMoney = await send(saving('T_declareMoney', { supplier: '韩', supplier_fid: 'k', detail: [line] }))
  const customer = await send(saving('T_groupBook', { nickname: '白鹭' }), {}, boss)
  // the founder has no position, and so no superior
  const own = await send(saving('T_holiday'), {}, boss)
  // Imported records come as a list and without a key. The change by the founder in the next step
  // must not lead to a request either.
  const imported = await clerk.ask('T_lendMoney', 'TianJia', { contentObj: [{ gid, amount: 5 }] })
  await boss.ask('T_lendMoney', 'XiuGai', { matchObj: { _id: imported.ids![0], gid }, contentObj: { amount: 6 } })
  const ids = [claimForSpentMoney.id, customer.id, own.id, ...imported.ids!]
  // A missing id would match no request, and the last check would then pass without testing
  // anything.
  expect(ids).toEqual(ids.map(() => expect.any(String)))
  expect(await findOne(world.db, 'T_audit', { productId: { $in: ids } })).toBeUndefined()
})
