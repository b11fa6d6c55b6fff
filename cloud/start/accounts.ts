/** Each start gives the administrator's and the trial account the phone numbers and passwords in the settings. */
import { places } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import { hashSecret, isSecret } from '#cloud/account/password.ts'
import { emptyAccount } from '#cloud/account/record.ts'
import { ACCOUNTS } from '#cloud/account/session.ts'
import { FIRST_ADMINISTRATOR, type Account, type Settings } from '#cloud/settings.ts'
import { find, findOne, insert, remove, update, type Database } from '#cloud/store/index.ts'

export async function ensureAccounts(tx: Database, { administrator, demo, avatar }: Settings) {
  // In the past, users of the trial account could store résumés and addresses. The server deletes these records.
  for (const { data } of places) if (data.closedToTrial) await remove(tx, data.tbname, { uid: demo.id })
  await ensureAccount(tx, administrator, { nickname: '管理员', images: avatar }, 'ADMIN')
  await ensureAccount(tx, demo, { nickname: '体验用户', images: avatar }, 'DEMO')
  if (administrator.id !== FIRST_ADMINISTRATOR.id) await closeKnownPassword(tx)
}

/** Everybody can read the standard password in this code. If the first administrator still has it, it stops working. */
async function closeKnownPassword(tx: Database) {
  const { id: _id, password } = FIRST_ADMINISTRATOR
  const account = await findOne(tx, ACCOUNTS, { _id })
  if (account && (await isSecret(password, account.password)))
    await update(tx, ACCOUNTS, { _id }, { password: '', token: [] })
}

async function ensureAccount(
  tx: Database,
  { id, username, password }: Account,
  person: Doc,
  setting: 'ADMIN' | 'DEMO',
) {
  const stored = await findOne(tx, ACCOUNTS, { _id: id })
  // a new password in the settings ends the sign-ins by the old one
  const renewed =
    stored && (await isSecret(password, stored.password)) ? {} : { password: await hashSecret(password), token: [] }
  const otherHolder = (await find(tx, ACCOUNTS, { username })).find((one) => one._id !== id)
  if (otherHolder) {
    // The message proposes no DEMO_ID: that would open this user's account to every visitor.
    const otherWay =
      setting === 'ADMIN' ? `, or ADMIN_ID=${otherHolder._id} to make this account the administrator's` : ''
    throw new Error(`Somebody has registered as ${username}: set another number in ${setting}_USER${otherWay}.`)
  }
  const content = { username, telphone: username, ...renewed }
  if (!stored) await insert(tx, ACCOUNTS, [{ ...emptyAccount(id), ...emptyProfile, ...person, ...content }])
  else if (renewed.password || stored.username !== username) await update(tx, ACCOUNTS, { _id: id }, content)
}

const emptyProfile = { sex: '0', birthday: '', clan: '1', city: '', signature: '', my_invite_code: '', remark: '' }
