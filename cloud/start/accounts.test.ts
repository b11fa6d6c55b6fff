/*
 * Starts an office again with changed settings and checks who then holds the administrator's
 * account and the trial company. Each test calls `started`, which runs a first start on a test
 * database and then stores a registered user. The test then runs `ensureAccounts` or the whole
 * `prepare` on that same database with other settings.
 */
import { expect, test } from 'vitest'
import { isSecret } from '#cloud/account/password.ts'
import { emptyAccount } from '#cloud/account/record.ts'
import { readSettings } from '#cloud/settings.ts'
import { findOne, insert } from '#cloud/store/index.ts'
import { testDatabase } from '#cloud/store/testing.ts'
import { ensureAccounts } from './accounts.ts'
import { allCollections } from './collections.ts'
import { prepare } from './index.ts'

const [id, number] = ['6a00000000000000000000aa', '13911112222']
const FIRST_ADMINISTRATOR = '6a0000000000000000000001'

/** An office that was started with these settings, and in which a user has registered since. */
async function started(env: Record<string, string> = {}) {
  const db = await testDatabase(allCollections())
  await prepare(db, readSettings(env))
  // The user comes after the first start, so only the next start meets his number in the settings.
  await insert(db, 'uni-id-users', [{ ...emptyAccount(id), username: number, telphone: number }])
  const signsIn = async (_id: string, password: string) =>
    isSecret(password, (await findOne(db, 'uni-id-users', { _id }))!.password)
  return { db, signsIn }
}

test('the settings can turn a registered user into the administrator, but not into the trial user; the first administrator’s standard password then stops working', async () => {
  const { db, signsIn } = await started()
  const own = { ADMIN_USER: number, ADMIN_PASSWORD: 'my-own-secret' }
  await expect(ensureAccounts(db, readSettings(own))).rejects.toThrow(`ADMIN_ID=${id}`)
  // The `$` makes the test fail if the message goes on to propose a DEMO_ID.
  await expect(ensureAccounts(db, readSettings({ DEMO_USER: number }))).rejects.toThrow(/in DEMO_USER\.$/)
  // With ADMIN_ID the holder of the number and the administrator are one record, so
  // `ensureAccount` finds no other holder and stores the new password.
  await ensureAccounts(db, readSettings({ ...own, ADMIN_ID: id }))
  expect(await signsIn(id, 'my-own-secret')).toBe(true)
  expect(await signsIn(FIRST_ADMINISTRATOR, 'vesko-admin')).toBe(false)
})

test('a second administrator gets the trial company; the first administrator’s password still works, unless it is the standard one', async () => {
  const { db, signsIn } = await started({ ADMIN_PASSWORD: 'the-first-secret' })
  const settings = readSettings({ ADMIN_ID: id, ADMIN_USER: number, ADMIN_PASSWORD: 'my-own-secret' })
  await prepare(db, settings)
  expect(await findOne(db, 'T_group', { _id: settings.demoGroupId })).toMatchObject({ uid: id })
  expect(await signsIn(FIRST_ADMINISTRATOR, 'the-first-secret')).toBe(true)
})

test('a company that a user has founded stays his when the settings show it to visitors', async () => {
  const { db } = await started()
  await insert(db, 'T_group', [{ _id: 'firm', uid: id, groupname: '甲公司' }])
  // `ensureDemoCompany` hands on only a company whose `uid` is the first administrator's.
  await prepare(db, readSettings({ DEMO_GROUP_ID: 'firm' }))
  expect(await findOne(db, 'T_group', { _id: 'firm' })).toMatchObject({ uid: id })
})
