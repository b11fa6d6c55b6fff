import { describe, expect, test } from 'vitest'
import { RECORD_KEY, type Doc } from '#model/request.ts'
import { count, find, findOne, insert, lockRows, makeDefault, remove, update } from './index.ts'
import { testDatabase } from './testing.ts'

const db = await testDatabase(['T_group', 'T_friend', 'T_Product', 'T_structure'])

describe('adding', () => {
  test('adding returns the ids in the order of the records, and gives a new id to each record that has none', async () => {
    const { ids, added } = await insert(db, 'T_structure', [
      { _id: '', name: 'a' },
      { name: 'b' },
      { _id: 'own', name: 'c' },
    ])
    expect(added).toBe(3)
    expect(await Promise.all(ids.map((_id) => findOne(db, 'T_structure', { _id })))).toMatchObject([
      { name: 'a' },
      { name: 'b' },
      { name: 'c' },
    ])
    expect((await find(db, 'T_structure', { name: { $in: ['a', 'b'] } })).map(({ name }) => name)).toEqual(['b', 'a'])
    await expect(insert(db, 'T_structure', [{ _id: 'own' }])).rejects.toMatchObject({ status: 409 })
  })

  test('a form is stored once, however often it is sent', async () => {
    const form = () => insert(db, 'T_structure', [{ [RECORD_KEY]: 'k1', name: '财务部' }])
    const answers = await Promise.all([form(), form(), form()])
    answers.push(await form())
    expect(new Set(answers.map(({ ids }) => ids[0])).size).toBe(1)
    expect(answers.map(({ added }) => added).sort()).toEqual([0, 0, 0, 1])
    expect(await find(db, 'T_structure', { name: '财务部' })).toEqual([{ _id: answers[0].ids[0], name: '财务部' }])
  })

  test('a form that could not be stored can be sent again', async () => {
    const form = (_id: string) => insert(db, 'T_structure', [{ [RECORD_KEY]: 'k2', _id }])
    await insert(db, 'T_structure', [{ _id: 'taken' }])
    await expect(form('taken')).rejects.toThrow()
    expect(await form('free')).toEqual({ ids: ['free'], added: 1 })
  })

  test('adding leaves out characters that the database can’t store', async () => {
    const [_id] = (await insert(db, 'T_structure', [{ name: 'a\0b\ud83d', x: ['\\u0000', { '😀\0': 1 }] }])).ids
    expect(await findOne(db, 'T_structure', { _id })).toEqual({ _id, name: 'ab\ufffd', x: ['\\u0000', { '😀': 1 }] })
  })

  test.each([[null], [[]], ['x'], [{ 'a.b': 1 }], [{ $set: 1 }], [{ _id: 7 }]])('adding %j is refused', async (doc) => {
    await expect(insert(db, 'T_structure', [doc as Doc])).rejects.toMatchObject({ status: 400 })
  })
})

describe('changing', () => {
  test('a change merges fields, appends to lists and keeps the id', async () => {
    const [_id] = (await insert(db, 'T_friend', [{ uid: 'u', nickname: '小王', log: '', old: 1 }])).ids
    const change = (content: Doc) => update(db, 'T_friend', { _id }, content)
    expect(
      await change({ _id: 'other', nickname: '老王', $push: { log: { $each: [{ m: 1 }, { m: 2 }] }, seen: 5 } }),
    ).toBe(1)
    expect(await change({ $push: { log: { m: 3 } } })).toBe(1)
    expect(await findOne(db, 'T_friend', { _id })).toEqual({
      _id,
      uid: 'u',
      nickname: '老王',
      old: 1,
      log: [{ m: 1 }, { m: 2 }, { m: 3 }],
      seen: [5],
    })
    expect(await update(db, 'T_friend', { _id: 'nobody' }, { old: 2 })).toBe(0)
    await expect(change({ $inc: { old: 1 } })).rejects.toMatchObject({ status: 400 })
    const grow = async () => {
      for (let times = 0; times < 9; times++) await change({ $push: { log: 'x'.repeat(1_900_000) } })
    }
    await expect(grow()).rejects.toMatchObject({ status: 413 })
  })

  test('changing and deleting reach only records that the user may change', async () => {
    await insert(db, 'T_friend', [
      { _id: 'f1', uid: 'me', token: 'k' },
      { _id: 'f2', uid: 'you', token: 'k' },
    ])
    const mine = { rows: { uid: 'me' }, shows: (field: string) => field !== 'token' }
    const both = { _id: { $in: ['f1', 'f2'] } }
    expect(await update(db, 'T_friend', both, { x: 1 }, mine)).toBe(1)
    expect(await update(db, 'T_friend', { ...both, token: { $regex: 'k' } }, { x: 1 }, mine)).toBe(0)
    expect(await update(db, 'T_friend', both, { x: 1 }, { rows: false })).toBe(0)
    expect(await remove(db, 'T_friend', both, mine)).toBe(1)
    expect(await find(db, 'T_friend', both)).toEqual([{ _id: 'f2', uid: 'you', token: 'k' }])
  })
})

test.each([{}, { _id: '' }, { _id: null, gid: undefined }])('deleting by %j is refused', async (filter) => {
  await expect(remove(db, 'T_structure', filter)).rejects.toMatchObject({ status: 400 })
})

describe('the default record', () => {
  const companies = async () =>
    Object.fromEntries((await find(db, 'T_group', {})).map(({ _id, main_bit }) => [_id, main_bit]))
  const makeMain = (_id: string, uid = 'me') => makeDefault(db, 'T_group', { _id, uid }, { main_bit: 0 })

  test('when a user makes a record his default, the former one is no longer the default; other users’ records stay as they are', async () => {
    await insert(db, 'T_group', [
      { _id: 'a', uid: 'me', main_bit: '1' },
      { _id: 'b', uid: 'me', main_bit: 1 },
      { _id: 'c', uid: 'me', main_bit: '' },
      { _id: 'd', uid: 'you', main_bit: '1' },
    ])
    await makeMain('b')
    expect(await companies()).toEqual({ a: 0, b: 1, c: 0, d: '1' })
    expect(await makeMain('d')).toBe(0)
    expect(await companies()).toEqual({ a: 0, b: 1, c: 0, d: '1' })
    await expect(makeMain('gone')).rejects.toMatchObject({ status: 404 })
    await expect(makeDefault(db, 'T_group', { _id: 'b' }, { main_bit: 0 })).rejects.toMatchObject({ status: 400 })
  })

  test('there is one default record also when several are chosen at the same moment', async () => {
    await Promise.all(['a', 'b', 'c', 'a', 'b', 'c'].map((_id) => makeMain(_id)))
    const flags = Object.values(await companies())
    expect(flags.filter((flag) => Number(flag) === 1)).toHaveLength(2) // one of this owner, and one of the other
  })
})

test('of many sales that lock the same goods at once, none is lost', async () => {
  await insert(db, 'T_Product', [
    { _id: 'p1', existCount: 0 },
    { _id: 'p2', existCount: 0 },
  ])
  const post = (ids: string[]) =>
    db.transaction(async (tx) => {
      for (const { _id, existCount } of await lockRows(tx, 'T_Product', ids)) {
        await update(tx, 'T_Product', { _id }, { existCount: existCount + 1 })
      }
    })
  await Promise.all(Array.from({ length: 20 }, (_, i) => post(i % 2 ? ['p1', 'p2'] : ['p2', 'p1'])))
  expect(await count(db, 'T_Product', { existCount: 20 })).toBe(2)
})
