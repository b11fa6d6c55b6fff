import { expect, test } from 'vitest'
import { isSecret } from '#cloud/account/password.ts'
import { emptyAccount } from '#cloud/account/record.ts'
import { readSettings } from '#cloud/settings.ts'
import { findOne, insert } from '#cloud/store/index.ts'
import { testDatabase } from '#cloud/store/testing.ts'
import { keepAccounts } from './accounts.ts'
import { allCollections } from './collections.ts'

test('who has registered with his number can become the administrator, and the first one then signs in no more', async () => {
  const db = await testDatabase(allCollections())
  const [id, number] = ['6a00000000000000000000aa', '13911112222']
  await keepAccounts(db, readSettings({}))
  await insert(db, 'uni-id-users', [{ ...emptyAccount(id), username: number, telphone: number }])

  const own = { ADMIN_USER: number, ADMIN_PASSWORD: 'my-own-secret' }
  await expect(keepAccounts(db, readSettings(own))).rejects.toThrow(`ADMIN_ID=${id}`)
  await expect(keepAccounts(db, readSettings({ DEMO_USER: number }))).rejects.toThrow(/in DEMO_USER\.$/)
  await keepAccounts(db, readSettings({ ...own, ADMIN_ID: id }))
  const signsIn = async (_id: string, password: string) =>
    isSecret(password, (await findOne(db, 'uni-id-users', { _id }))!.password)
  expect(await signsIn(id, 'my-own-secret')).toBe(true)
  expect(await signsIn('6a0000000000000000000001', 'vesko-admin')).toBe(false)
})
