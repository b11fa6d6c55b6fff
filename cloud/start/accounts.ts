/** The two accounts that come from the settings. */
import { places } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import { hashSecret, isSecret } from '#cloud/account/password.ts'
import { emptyAccount } from '#cloud/account/record.ts'
import { ACCOUNTS } from '#cloud/account/session.ts'
import { FIRST_ADMINISTRATOR, type Account, type Settings } from '#cloud/settings.ts'
import { find, findOne, insert, remove, update, type Database } from '#cloud/store/index.ts'

export async function keepAccounts(tx: Database, { administrator, demo, avatar }: Settings) {
  // what somebody has once entered about himself there is nobody else's to read
  for (const { data } of places) if (data.isPrivate) await remove(tx, data.tbname, { uid: demo.id })
  await keep(tx, administrator, { nickname: '管理员', images: avatar }, 'ADMIN')
  await keep(tx, demo, { nickname: '体验用户', images: avatar }, 'DEMO')
  // its password may be the one that everybody knows
  if (administrator.id !== FIRST_ADMINISTRATOR)
    await update(tx, ACCOUNTS, { _id: FIRST_ADMINISTRATOR }, { password: '', token: [] })
}

async function keep(tx: Database, { id, username, password }: Account, person: Doc, setting: 'ADMIN' | 'DEMO') {
  const stored = await findOne(tx, ACCOUNTS, { _id: id })
  // another password in the settings ends what was signed in with the old one
  const renewed =
    stored && (await isSecret(password, stored.password)) ? {} : { password: await hashSecret(password), token: [] }
  const holder = (await find(tx, ACCOUNTS, { username })).find((one) => one._id !== id)
  if (holder) {
    // everybody signs in to the trial account: it is never somebody's own
    const orHis = setting === 'ADMIN' ? `, or ADMIN_ID=${holder._id} to make this account the administrator's` : ''
    throw new Error(`Somebody has registered as ${username}: set another number in ${setting}_USER${orHis}.`)
  }
  const content = { username, telphone: username, ...renewed }
  if (!stored) await insert(tx, ACCOUNTS, [{ ...emptyAccount(id), ...untold, ...person, ...content }])
  else if (renewed.password || stored.username !== username) await update(tx, ACCOUNTS, { _id: id }, content)
}

const untold = { sex: '0', birthday: '', clan: '1', city: '', signature: '', my_invite_code: '', remark: '' }
