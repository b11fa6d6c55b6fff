/** A user changes his account. To close it, restore it or change its number he needs a code from a text message. */
import { DAY, now } from '#model/clock.ts'
import type { Doc, Filter } from '#model/request.ts'
import { CLOSED, PROOF_KEY, REPLACES_KEY } from '#model/sign-in.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'
import { find, lockRows, Refusal, sql, update, type Database } from '#cloud/store/index.ts'
import type { Settings } from '#cloud/settings.ts'
import { isPhone, useProof } from './code.ts'
import { hashSecret, isPassword, WRONG_PASSWORD_LENGTH } from './password.ts'
import { ACCOUNTS } from './session.ts'

export const emptyAccount = (_id: string): Doc => ({
  _id,
  uid: _id,
  gid: '',
  sid: '',
  lid: '',
  a_ids: '',
  p_ids: '',
  f_ids: [1, 0, 0, 0, 0, 0],
  vis_d: '1',
  files: [],
  register_date: now(),
  up_time: now(),
})

export const isMarkedClosed = (value: unknown): value is string => typeof value === 'string' && value.startsWith(CLOSED)

export const numberBeforeClosing = (marked: string) => marked.replace(CLOSED, '')

export const changeAccount: Writer = async (write, writeAsUsual) => {
  const content = (write.datar.contentObj ?? {}) as Doc
  if (isMarkedClosed(content.username)) return close(write)
  const { me, db } = write
  // `activate_date` asks to restore a closed account. The profile form of a restored account sends this date as well:
  // such a request is about the user's own account, and changes it as usual.
  if (content.activate_date && (!me.uid || write.datar.matchObj?._id !== me.uid)) return restore(write)
  const [account] = me.uid ? await lockRows(db, ACCOUNTS, [me.uid]) : []
  const hasNewPhone = account && content.telphone !== undefined && content.telphone !== account.telphone
  if (hasNewPhone) await proveNewPhone(write, content)
  const answer = await writeAsUsual(write)
  // users sign in with their phone number, and get the first member level when they first change their profile
  const follows = {
    ...(hasNewPhone && { username: content.telphone }),
    ...(account && !account.vipCode && { vipCode: '0' }),
  }
  if (answer.updated && Object.keys(follows).length) await update(db, ACCOUNTS, { _id: me.uid }, follows)
  return answer
}

/** The user must prove that the new number is his, since codes to reset his password will be sent to it. */
async function proveNewPhone({ db, me, settings }: Write, { telphone, [PROOF_KEY]: proof }: Doc) {
  if (me.uid === settings.demo.id) throw new Refusal('体验账号不能修改手机')
  if (me.uid === settings.administrator.id) throw new Refusal('管理员的手机由服务器设置决定')
  if (!isPhone(telphone)) throw new Refusal('手机格式有误', 400)
  await useProof(db, telphone, proof)
  await refuseTakenPhone(db, telphone, me.uid)
}

export async function refuseTakenPhone(tx: Database, telphone: string, uid = '') {
  if (await otherHolder(tx, telphone, uid)) throw new Refusal('该手机号已被注册', 409)
}

/** Another account with this number. Until the transaction ends no other request can take the number. */
async function otherHolder(tx: Database, telphone: string, uid: string): Promise<Doc | undefined> {
  await tx.query(sql`select pg_advisory_xact_lock(hashtext(${`phone ${telphone}`}))`)
  const holders = await find(tx, ACCOUNTS, { $or: [{ telphone }, { username: telphone }] })
  return holders.find((one) => one._id !== uid)
}

/** A closed account stays stored. A mark before its phone number keeps everybody from signing in to it. */
async function close({ db, me, settings, datar }: Write) {
  const [account] = me.uid ? await lockRows(db, ACCOUNTS, [me.uid]) : []
  if (!account) throw new Refusal('请先登陆!!!', 401)
  if (isFromSettings(account, settings)) throw new Refusal('该账号不能注销')
  await useProof(db, account.telphone, (datar.contentObj as Doc)[PROOF_KEY])
  return { updated: await update(db, ACCOUNTS, { _id: me.uid }, closedFields(account)) }
}

const isFromSettings = ({ _id }: Doc, { demo, administrator }: Settings) => [demo.id, administrator.id].includes(_id)

async function restore({ db, datar, settings }: Write) {
  const _id = datar.matchObj?._id
  const { [PROOF_KEY]: proof, [REPLACES_KEY]: replaced, password } = datar.contentObj as Doc
  if (password !== undefined && !isPassword(password)) throw new Refusal(WRONG_PASSWORD_LENGTH, 400)
  const [account] = typeof _id === 'string' ? await lockRows(db, ACCOUNTS, [_id]) : []
  if (!account || !canBeRestored(account)) throw new Refusal('没有该手机号关联的异常账号！', 404)
  const [username, telphone] = [account.username, account.telphone].map((one) => numberBeforeClosing(String(one)))
  await useProof(db, telphone!, proof)
  const other = await otherHolder(db, telphone!, account._id)
  if (other && isFromSettings(other, settings)) throw new Refusal('该手机号已被注册', 409)
  if (other && other._id !== replaced) throw new Refusal(warningAbout(other), 409, [other._id])
  if (other) await update(db, ACCOUNTS, { _id: other._id }, closedFields(other))
  const chosen = password === undefined ? {} : { password: await hashSecret(password) }
  const content = { username, telphone, writeOff_date: '', activate_date: now(), ...chosen }
  return { updated: await update(db, ACCOUNTS, { _id }, content) }
}

const warningAbout = ({ nickname }: Doc) =>
  `该手机号已注册了新账号“${nickname}”。恢复原来的账号后，新账号将注销，30天内可以恢复。`

const closedFields = ({ username, telphone }: Doc) => ({
  username: CLOSED + username,
  telphone: CLOSED + telphone,
  writeOff_date: now(),
  token: [],
})

/** Within this time a user can get his closed account back. After that his number may be another person's. */
const RESTORABLE = 30 * DAY
const canBeRestored = ({ writeOff_date }: Doc) => Number(writeOff_date) > now() - RESTORABLE

export const OPEN_ACCOUNTS: Filter = { writeOff_date: { $in: [null, ''] } }

export const isClosed = async (db: Database, _id: string) =>
  Boolean((await find(db, ACCOUNTS, { _id }, CLOSING_DATE))[0]?.writeOff_date)

const CLOSING_DATE = { fields: ['_id', 'writeOff_date'] }

/** Of several closed accounts a user gets back one that founded a company, else one with a job, else the latest. */
export async function closedAccount(db: Database, telphone: string): Promise<Doc | undefined> {
  const accounts = (await find(db, ACCOUNTS, { telphone: CLOSED + telphone }, CLOSING_DATE)).filter(canBeRestored)
  if (accounts.length < 2) return accounts[0]
  const among = { $in: accounts.map(({ _id }) => _id) }
  const founders = (await find(db, 'T_group', { uid: among }, { fields: ['uid'] })).map(({ uid }) => uid)
  const staff = await find(db, 'T_staff', { name_fid: among, state: '1' }, { fields: ['name_fid'] })
  const members = staff.map(({ name_fid }) => name_fid)
  const rank = ({ _id }: Doc) => (founders.includes(_id) ? 2 : members.includes(_id) ? 1 : 0)
  return accounts.sort((one, other) => rank(other) - rank(one) || other.writeOff_date - one.writeOff_date)[0]
}
