/*
 * Asks a test server through URLs, with the founder's token or an empty one: reads return only
 * permitted records, while a deletion or an unreadable value gets 400.
 */
import { expect, test } from 'vitest'
import { testServer } from './testing.ts'

test('a URL gives a user only the records that he has a right to read, and changes no record', async () => {
  const world = await testServer()
  const boss = await world.person('boss')
  const gid = await world.foundCompany(boss, '甲公司')
  const get = async (query: Record<string, string>, token = boss.token) => {
    const headers = { authorization: `Bearer ${token}` }
    const reply = await world.server.inject({ url: '/http/get_label', query, headers })
    return { status: reply.statusCode, ...reply.json() }
  }
  // Names stand here without quotes, as people type them in a URL; `_id:0` keeps the id out of the
  // expected record.
  const request = {
    tbname: 'T_structure',
    projectObj: '{structureName:1,_id:0}',
    matchObj: `{structureName:"总经办",gid:"${gid}"}`,
    M_action: 'ChaXun',
  }
  expect((await get(request)).data.data).toEqual([{ structureName: '总经办' }])
  expect((await get(request, '')).data.data).toEqual([])
  expect(await get({ ...request, M_action: 'ShanChu' })).toMatchObject({ status: 400 })
  // Only names before a colon get quotes, so `process.exit()` stays bare and is not valid JSON.
  expect(await get({ ...request, matchObj: '{structureName:process.exit()}' })).toMatchObject({ status: 400 })
  const labels = await get({})
  expect(labels).toMatchObject({ status: 200, data: [] })

  const change = { tbname: 'T_structure', M_action: 'XiuGai', matchObj: { gid }, contentObj: { remark: 'x' } }
  // No token is sent, so the change ends in 401.
  const post = (payload: object) => world.server.inject({ method: 'POST', url: '/http/VB', payload })
  expect((await post(change)).statusCode).toBe(401)
})
