/*
 * Saves records on a test server like a user who never got the answer, and checks what a repeated
 * save, a question about it or a correction does. `adding`, `changing` and `posting` build
 * payloads with a new `saveKey`, and `send` posts them, as the boss unless another person is
 * given. A question is the same payload with `asks` set; a correction is a new change that lists
 * the keys of earlier saves under `CORRECTS_KEY`. All tests share one server, so record counts are
 * compared with a count taken before.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { DAY, turnClock } from '#model/clock.ts'
import { CORRECTS_KEY, RECORD_KEY, type Doc } from '#model/request.ts'
import { GENERATED_KEY } from '#model/numbers.ts'
import { LOOK_ONLY, RIGHTS_CHANGES } from '#model/rights.ts'
import type { Person, World } from '#cloud/posting/testing.ts'
import { count, find, insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

let world: World, boss: Person, gid: string
beforeAll(async () => {
  world = await testServer()
  boss = await world.person('boss')
  gid = await world.foundCompany(boss, '甲公司')
})
afterAll(() => turnClock())

/**
 * The counter serves the whole file: a key that came up twice for the same person would bring back
 * the answer to the earlier save instead of storing something.
 */
let keys = 0
const newKey = () => `key ${++keys}`

/** A form sends all fields of a new record, but only the changed fields of a stored one. */
const adding = (tbname: string) => (record: Doc) => {
  const saveKey = newKey()
  return { tbname, M_action: 'TianJia', saveKey, contentObj: { gid, ...record, [RECORD_KEY]: saveKey } }
}
const changing = (tbname: string, _id: string, contentObj: Doc) => {
  const change = { tbname, M_action: 'XiuGai', saveKey: newKey(), contentObj }
  return { ...change, matchObj: { _id, gid } }
}
const posting = (tbname: string) => (record: Doc) => ({ tbname, gid, saveKey: newKey(), record })

/** Calls `ZSGC` or `setSave`, and gives the answers of both the same shape. */
const send = async (name: string, payload: Doc, { token }: Person = boss) => {
  const { status, body } = await world.post(name, payload, token)
  return { status, ...(name === 'ZSGC' ? body.data : { id: body.id }) }
}
const NOTHING = { status: 410 }

describe.each([
  ['a customer', 'ZSGC', adding('T_groupBook'), { address: '一街' }],
  ['a loan', 'ZSGC', adding('T_lendMoney'), { supplier: '韩梅', amount: 30 }],
  ['a receipt', 'setSave', posting('T_inMoney'), { supplier: '白鹭', supplier_fid: 'c', dueAmount: 9, detail: [] }],
])('%s that was saved without an answer:', (_, name, save, record) => {
  const { tbname } = save({})
  // each customer gets a name of his own, since two may not have the same
  const newSave = () => save({ ...record, nickname: newKey() })
  const countStored = () => count(world.db, tbname, { gid })

  test('a user who got no answer can ask for it, and no other user can', async () => {
    const sent = newSave()
    const first = await send(name, sent)
    expect(first.id).toBeTruthy()
    const before = await countStored()
    expect(await send(name, { ...sent, asks: true })).toEqual(first)
    const stranger = await world.person(`stranger to ${tbname}`)
    expect(await send(name, { ...sent, asks: true }, stranger)).toMatchObject(NOTHING)
    // `send` would fall back to the boss if no person were given, so `post` is called directly to
    // ask without a token.
    expect((await world.post(name, { ...sent, asks: true })).status).toBe(401)
    expect(await countStored()).toBe(before)
  })

  test('a user who asks about a save that has not arrived reads that nothing is stored, and the save is refused if it arrives later', async () => {
    const [sent, before] = [newSave(), await countStored()]
    // The third round is the save itself, arriving after two questions. Its key already stands for
    // nothing, so it gets 410 as well; otherwise a user who was told that nothing is stored, and
    // saved again, would end up with two records.
    for (const asks of [true, true, undefined]) expect(await send(name, { ...sent, asks })).toMatchObject(NOTHING)
    expect(await countStored()).toBe(before)
    expect((await send(name, newSave())).id).toBeTruthy()
  })

  test('a user who asks while his save is still under way learns how it ends', async () => {
    // Which request the server handles first may differ, so the race is run eight times. If the
    // save wins, both answers hold its id and there is one record more; if the question wins, both
    // are 410 and the count stays.
    for (let times = 0; times < 8; times++) {
      const [sent, before] = [newSave(), await countStored()]
      const answers = await Promise.all([send(name, sent), send(name, { ...sent, asks: true })])
      expect(answers[1]).toMatchObject(answers[0])
      expect(await countStored()).toBe(before + (answers[0].id ? 1 : 0))
    }
  })

  test('a user can save a record anew when a colleague has deleted it since', async () => {
    const sent = newSave()
    const { id } = await send(name, sent)
    await boss.ask(tbname, 'ShanChu', { matchObj: { _id: id, gid } })
    // The same key is sent again, without `asks`. Because the record of the first save is deleted,
    // a new one is stored instead of the old answer being repeated.
    const again = await send(name, sent)
    expect(again.id).not.toBe(id)
    expect(await world.stored(tbname, again.id)).toMatchObject(name === 'ZSGC' ? record : { supplier: '白鹭' })
    await boss.ask(tbname, 'ShanChu', { matchObj: { _id: again.id, gid } })
    expect(await send(name, { ...sent, asks: true })).toMatchObject(NOTHING)
  })
})

test('a change that is sent twice does not undo what a colleague has changed in between', async () => {
  const { id } = await send('ZSGC', adding('T_groupBook')({ nickname: '松针纸业' }))
  const sent = changing('T_groupBook', id, { address: '一街' })
  expect(await send('ZSGC', { ...sent, asks: true })).toMatchObject(NOTHING)
  const late = changing('T_groupBook', id, { address: '一街' })
  expect(await send('ZSGC', late)).toMatchObject({ updated: 1 })
  await send('ZSGC', changing('T_groupBook', id, { address: '二街' }))
  // Neither the question nor the repeated change runs the update again: both get the earlier
  // answer, `updated: 1`, and the address stays 二街. Run a second time, the change would put 一街
  // back over it.
  for (const asks of [true, undefined]) expect(await send('ZSGC', { ...late, asks })).toMatchObject({ updated: 1 })
  expect(await world.stored('T_groupBook', id)).toMatchObject({ address: '二街' })
})

test('a user who asks what became of a save can’t read a record that is closed to him', async () => {
  const tbname = 'T_inMoney'
  const [firm, clerk] = [await world.foundCompany(boss, '乙公司'), await world.person('clerk')]
  await world.employ(boss, gid, clerk, { [tbname]: { look: false, add: true } })
  await world.employ(boss, firm, clerk, { [tbname]: { edit: true } })
  const [_id] = (await insert(world.db, tbname, [{ gid, uid: boss.uid, remark: '机密' }])).ids
  // The record belongs to the first company, where the clerk can't read it. He sends a change that names the second
  // company, where he may edit. Then he adds a record to the first company with the key of that change.
  const ways = [adding(tbname), posting(tbname)].flatMap((save) => [true, undefined].map((asks) => ({ save, asks })))
  for (const { save, asks } of ways) {
    const sent: Doc = save({ supplier: '白鹭', supplier_fid: 'c', detail: [], [GENERATED_KEY]: ['remark'] })
    const change = { ...changing(tbname, _id!, { cause: '急' }), matchObj: { _id, gid: firm }, saveKey: sent.saveKey }
    // No record has both this id and the second company, so nothing is updated. The change has now
    // named the closed record under the key that the save below uses too.
    expect(await send('ZSGC', change, clerk)).toMatchObject({ updated: 0 })
    const { body } = await world.post(sent.record ? 'setSave' : 'ZSGC', { ...sent, asks }, clerk.token)
    // Two kinds of save are tried, each with and without `asks`. The status isn't checked, only
    // that the answer holds neither the remark nor the id of the closed record.
    expect(JSON.stringify(body)).not.toMatch(new RegExp(`机密|${_id}`))
  }
})

test('asking what became of a deletion counts as a write, so that a user can’t fill the disk with questions', async () => {
  const { settings } = world
  const { writeSpace } = settings
  settings.writeSpace = 0
  const idle = await world.person('idle')
  const ask = () => {
    const deletion = { tbname: 'T_address', M_action: 'ShanChu', matchObj: { _id: 'a' }, saveKey: newKey(), asks: true }
    return send('ZSGC', deletion, idle)
  }
  // The first answer is awaited before the second question is sent. With `writeSpace` at 0 the
  // first still gets through and reads 410; the second is refused with 409.
  expect([await ask(), await ask()]).toMatchObject([NOTHING, { status: 409 }])
  settings.writeSpace = writeSpace
})

describe('a user who may apply for loans, but not change any', () => {
  let adder: Person
  beforeAll(async () => {
    adder = await world.person('adder')
    await world.employ(boss, gid, adder, { T_lendMoney: { add: true } })
  })

  test.each<[string, number, (id: string) => unknown]>([
    ['may correct his loan if he got no answer when he saved it', 200, () => {}],
    [
      'may not correct a loan that a colleague has changed since',
      403,
      (id) => send('ZSGC', changing('T_lendMoney', id, { cause: '急' })),
    ],
    ['may not correct a loan the next day', 403, () => turnClock(Date.now() + DAY)],
  ])('a user who may apply for loans, but not change any, %s', async (_, status, meanwhile) => {
    const sent = adding('T_lendMoney')({ amount: 30 })
    const { id } = await send('ZSGC', sent, adder)
    const correct = (amount: number, keys: string[]) => changing('T_lendMoney', id, { amount, [CORRECTS_KEY]: keys })
    // The right to add doesn't cover a change. An empty list of keys and an unknown key are both
    // refused, so knowing the id of the record isn't enough.
    expect((await send('ZSGC', correct(9, []), adder)).status).toBe(403)
    expect((await send('ZSGC', correct(9, ['another']), adder)).status).toBe(403)
    await meanwhile(id)
    const corrected = correct(3, [sent.saveKey])
    expect((await send('ZSGC', corrected, adder)).status).toBe(status)
    // The next correction lists the keys of the first save and of the correction, because the user
    // can't know which of them the record stands at. The amount goes from 30 to 3 to 5.
    if (status !== 200) return
    // the answer to the correction, too, may get lost
    expect((await send('ZSGC', correct(5, [sent.saveKey, corrected.saveKey]), adder)).status).toBe(200)
    const stored = await world.stored('T_lendMoney', id)
    expect(stored).toMatchObject({ amount: 5 })
    expect(stored).not.toHaveProperty(CORRECTS_KEY)
  })
})

describe('a user who may only add records corrects his new one after a lost answer', () => {
  const saveTwice = async (tbname: string, record: Doc, correction: Doc) => {
    const adder = await world.person(`adder of ${tbname}`)
    // Lines of a delivery come under the right for deliveries, so for `T_outDetail` the adder gets
    // the right to add to `T_outProduct`. The other table names pass through unchanged.
    await world.employ(boss, gid, adder, { [tbname.replace('outDetail', 'outProduct')]: { add: true } })
    const sent = adding(tbname)(record)
    const { id } = await send('ZSGC', sent, adder)
    const change = changing(tbname, id, { ...correction, [CORRECTS_KEY]: [sent.saveKey] })
    expect(await send('ZSGC', change, adder)).toMatchObject({ updated: 1 })
    return world.stored(tbname, id)
  }

  test('a position has the rights from the first save and those from the correction', async () => {
    const [first, second] = ['T_Product', 'T_work'].map((tbname) => ({ tbname, permission: LOOK_ONLY }))
    const position = await saveTwice(
      'T_position',
      { jobName: '库管', permission: [first] },
      { [RIGHTS_CHANGES]: [second] },
    )
    // The correction sends only the second right, as a change of rights. If it replaced the whole
    // list, the first one would be lost.
    expect(position).toMatchObject({ permission: [first, second] })
  })

  test('the shares of all shareholders are right', async () => {
    const [_id] = (await insert(world.db, 'T_stock', [{ gid, fund_number: 50 }])).ids
    await saveTwice('T_stock', { supplier: '乙', fund_number: 50 }, { fund_number: 150 })
    // The other holder has 50. The first save makes that 50 of 100, the correction to 150 makes it
    // 50 of 200, which is 0.2500. A ratio left over from the first save would be 0.5000.
    expect(await world.stored('T_stock', _id!)).toMatchObject({ investment_ratio: '0.2500' })
  })

  test('the sum of a delivery follows its line', async () => {
    const [sid] = (await insert(world.db, 'T_outProduct', [{ gid }])).ids
    await saveTwice('T_outDetail', { sid, name: '运费', amount: 4 }, { amount: 7 })
    // The sum is 7, not 4 from the first save nor 11 from both: the line was changed, not added
    // again.
    expect(await world.stored('T_outProduct', sid!)).toMatchObject({ amount: 7 })
  })
})

describe('a correction after a lost answer', () => {
  test.each([
    ['a customer', 'T_groupBook', {}],
    ['a delivery', 'T_outProduct', { supplier: '白鹭', supplier_fid: 'c', detail: [] }],
  ])('a user who may change %s may also correct his change after a lost answer', async (_, tbname, record) => {
    const editor = await world.person(`editor of ${tbname}`)
    await world.employ(boss, gid, editor, { [tbname]: { edit: true } })
    const [_id] = (await insert(world.db, tbname, [{ gid, uid: boss.uid, ...record }])).ids as [string]
    // A delivery is posted as a whole record with its `_id`, and names the key of the lost change
    // in `save_key` too; for a customer just the changed remark is sent. The first change has no
    // earlier key to name.
    const change = (remark: string, keys: string[] = []) =>
      'detail' in record
        ? posting(tbname)({ _id, ...record, remark, [CORRECTS_KEY]: keys, save_key: keys[0] })
        : changing(tbname, _id, { remark, [CORRECTS_KEY]: keys })
    const name = 'detail' in record ? 'setSave' : 'ZSGC'
    const lost = change('急')
    expect((await send(name, lost, editor)).status).toBe(200)
    expect((await send(name, change('不急', [lost.saveKey]), editor)).status).toBe(200)
    expect(await world.stored(tbname, _id)).toMatchObject({ remark: '不急', uid: boss.uid })
  })

  test('a user may correct a change of his own profile after a lost answer', async () => {
    // The account is matched by its id alone, so the `matchObj` with a company that `changing`
    // builds is replaced.
    const change = (signature: string, keys: string[] = []) => ({
      ...changing('uni-id-users', boss.uid, { signature, [CORRECTS_KEY]: keys }),
      matchObj: { _id: boss.uid },
    })
    const lost = change('早')
    await send('ZSGC', lost)
    expect(await send('ZSGC', change('晚', [lost.saveKey]))).toMatchObject({ status: 200, updated: 1 })
  })

  test('if a colleague corrects the amount of a worker’s loan, the approver is asked only once', async () => {
    const [asker, editor] = [await world.person('asker'), await world.person('editor of loans')]
    await world.employ(boss, gid, asker, { T_lendMoney: { add: true } })
    await world.employ(boss, gid, editor, { T_lendMoney: { add: true, edit: true } })
    const { id } = await send('ZSGC', adding('T_lendMoney')({ amount: 30 }), asker)
    const lost = changing('T_lendMoney', id, { amount: 20 })
    await send('ZSGC', lost, editor)
    await send('ZSGC', changing('T_lendMoney', id, { amount: 10, [CORRECTS_KEY]: [lost.saveKey] }), editor)
    // `toMatchObject` also compares the length of an array, so there is exactly one request after
    // three saves, and it is in the asker's name, not the editor's.
    expect(await find(world.db, 'T_audit', { productId: id })).toMatchObject([{ uid: asker.uid }])
  })
})
