/**
 * The record of an account: what each begins with, and changes that take more than a right: closing it, bringing it
 * back, another phone number.
 */
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { PROOF_KEY } from '#model/sign-in.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'
import { find, lockRows, Refusal, sql, update, type Database } from '#cloud/store/index.ts'
import { isPhone, useProof } from './code.ts'
import { ACCOUNTS } from './session.ts'

/** An account owns itself: its `uid` is its own id. */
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

const CLOSED = 'del_'

/** Names and numbers of closed accounts begin so. */
export const isMarkedClosed = (value: unknown) => typeof value === 'string' && value.startsWith(CLOSED)

export const changeAccount: Writer = async (write, ordinarily) => {
  const content = (write.datar.contentObj ?? {}) as Doc
  if (isMarkedClosed(content.username)) return close(write)
  const { me, db } = write
  // an account that was brought back carries the date in its own record
  if (content.activate_date && (!me.uid || write.datar.matchObj?._id !== me.uid)) return restore(write)
  const [account] = me.uid ? await lockRows(db, ACCOUNTS, [me.uid]) : []
  const moves = account && content.telphone !== undefined && content.telphone !== account.telphone
  if (moves) await proveNewPhone(write, content)
  const answer = await ordinarily(write)
  // one signs in with one's phone number; the first level begins with the first save
  const follows = { ...(moves && { username: content.telphone }), ...(account && !account.vipCode && { vipCode: '0' }) }
  if (answer.updated && Object.keys(follows).length) await update(db, ACCOUNTS, { _id: me.uid }, follows)
  return answer
}

/** Whoever has the number can set a new password: it must be the owner's. */
async function proveNewPhone({ db, me, settings }: Write, { telphone, [PROOF_KEY]: proof }: Doc) {
  if (me.uid === settings.demo.id) throw new Refusal('体验账号不能修改手机')
  if (me.uid === settings.administrator.id) throw new Refusal('管理员的手机由服务器设置决定')
  if (!isPhone(telphone)) throw new Refusal('手机格式有误', 400)
  await useProof(db, telphone, proof)
  await claimPhone(db, telphone, me.uid)
}

/** A phone number belongs to one account, also when two ask for it at once. */
export async function claimPhone(tx: Database, telphone: string, uid = '') {
  await tx.query(sql`select pg_advisory_xact_lock(hashtext(${`phone ${telphone}`}))`)
  const holders = await find(tx, ACCOUNTS, { $or: [{ telphone }, { username: telphone }] })
  if (holders.some((one) => one._id !== uid)) throw new Refusal('该手机号已被注册', 409)
}

/** The account stays, under a name by which nobody signs in; its sign-ins end. */
async function close({ db, me, settings, datar }: Write) {
  const [account] = me.uid ? await lockRows(db, ACCOUNTS, [me.uid]) : []
  if (!account) throw new Refusal('请先登陆!!!', 401)
  if ([settings.demo.id, settings.administrator.id].includes(me.uid)) throw new Refusal('该账号不能注销')
  await useProof(db, account.telphone, (datar.contentObj as Doc)[PROOF_KEY])
  const { username, telphone } = account
  const content = { username: CLOSED + username, telphone: CLOSED + telphone, writeOff_date: now(), token: [] }
  return { updated: await update(db, ACCOUNTS, { _id: me.uid }, content) }
}

async function restore({ db, datar }: Write) {
  const _id = datar.matchObj?._id
  const [account] = typeof _id === 'string' ? await lockRows(db, ACCOUNTS, [_id]) : []
  if (!account?.writeOff_date) throw new Refusal('没有该手机号关联的异常账号！', 404)
  const [username, telphone] = [account.username, account.telphone].map((one) => String(one).replace(CLOSED, ''))
  await useProof(db, telphone!, (datar.contentObj as Doc)[PROOF_KEY])
  await claimPhone(db, telphone!, account._id)
  const content = { username, telphone, writeOff_date: '', activate_date: now() }
  return { updated: await update(db, ACCOUNTS, { _id }, content) }
}
