/** Users sign in and out, register, set a new password, and prove a phone number by the code in a text message. */
import { randomBytes, randomInt } from 'node:crypto'
import { now } from '#model/clock.ts'
import { isOwnAddress } from '#model/files.ts'
import type { Doc } from '#model/request.ts'
import { phoneOf } from '#model/phone.ts'
import { PASSWORD_IS_FIXED, REFUSED, SIGNED_IN, TOKEN_VALID, WRONG_CODE } from '#model/sign-in.ts'
import { CAN_BE_RESTORED, RESTORABLE, type AccountReply } from '#model/sign-in.ts'
import { countTry, takeBackTry } from '#cloud/account/attempts.ts'
import { confirmCode, isPhone, useProof, type Unproved } from '#cloud/account/code.ts'
import { hashSecret, isPassword, isSecret, WRONG_PASSWORD_LENGTH } from '#cloud/account/password.ts'
import { closedAccount, emptyAccount, refuseTakenPhone } from '#cloud/account/record.ts'
import { accountOf, ACCOUNTS, closeSession, openSession, withoutSecrets } from '#cloud/account/session.ts'
import type { Call } from '#cloud/call.ts'
import { networkOf } from '#cloud/limits/client.ts'
import { findOne, insert, Refusal, update, type Database } from '#cloud/store/index.ts'

type Action = (call: Call, params: Doc) => Promise<AccountReply>

export default async function userCenter(call: Call): Promise<AccountReply> {
  const { action, params, code } = call.body
  if (!Object.hasOwn(actions, String(action))) throw new Refusal(`未知的操作：${action}`, 400)
  return actions[action]!(call, withNumbers({ code, ...params }))
}

/** Users type phone numbers with spaces, dashes or +86. */
const withNumbers = (params: Doc): Doc => ({
  ...params,
  username: phoneOf(params.username),
  telphone: phoneOf(params.telphone),
})

const actions: Record<string, Action> = {
  async login({ db, address, network, settings }, { username, password }) {
    const account = isPhone(username) ? await findOne(db, ACCOUNTS, { username }) : undefined
    const counts = countsOf(username, network)
    const sharedLimits = [{ key: counts.network, freeTries: 50, maxSeconds: 900 }]
    // a stranger who guesses passwords can lock out neither the owner at home nor the users of the trial account
    const isTrial = account?._id === settings.demo.id
    const isAtHome = account && networkOf(String(account.last_login_ip)) === network
    if (!isAtHome && !isTrial) sharedLimits.push({ key: counts.account, freeTries: 20, maxSeconds: 60 })
    // visitors in one network share the trial account: one visitor's wrong passwords must not lock out the others
    const wait = await countTry(
      db,
      isTrial ? sharedLimits : [{ key: counts.accountHere, freeTries: 3, maxSeconds: 900 }, ...sharedLimits],
    )
    if (wait) return tooOften(wait)
    if (!(await isSecret(password, account?.password))) return refused('手机号或密码错误')
    await takeBackTry(
      db,
      sharedLimits.map(({ key }) => key),
      { andFailuresIn: counts.accountHere },
    )
    return signedIn(db, account!, address, '登录成功')
  },

  async logout({ db, token, callers }) {
    const uid = await closeSession(db, token)
    if (uid) await callers.forget(uid)
    return { code: SIGNED_IN, msg: '已退出登录' }
  },

  async register(call, { code, anew, ...wish }) {
    const { db, address, settings } = call
    const { username: telphone, password } = wish
    if (!isPhone(telphone)) return refused('手机格式有误')
    if (!isPassword(password)) return refused(WRONG_PASSWORD_LENGTH)
    const { refusal, proof } = await proofOf(call, telphone, code)
    if (refusal) return refusal
    // a user who has closed an account is asked whether he wants it back; with `anew` he has said no
    if (!anew && (await closedAccount(db, telphone))) return { code: CAN_BE_RESTORED, msg: RESTORABLE, proof }
    const account = newAccount(wish)
    const record = {
      ...account,
      telphone,
      username: telphone,
      register_ip: address,
      images: (isOwnAddress(String(account.images)) && account.images) || settings.avatar,
      password: await hashSecret(password),
      my_invite_code: await freeInviteCode(db),
    }
    try {
      await db.transaction(async (tx) => {
        await useProof(tx, telphone, proof)
        await refuseTakenPhone(tx, telphone)
        await insert(tx, ACCOUNTS, [record])
      })
    } catch (error) {
      if (error instanceof Refusal) return refused(error.message)
      throw error
    }
    return signedIn(db, record, address, '注册成功')
  },

  async resetPwd(call, { uid, password, code }) {
    const { db, callers, settings, network } = call
    if (!isPassword(password)) return refused(WRONG_PASSWORD_LENGTH)
    const account = typeof uid === 'string' && uid ? await findOne(db, ACCOUNTS, { _id: uid }) : undefined
    const { refusal, proof } = await proofOf(call, account?.telphone, code)
    if (refusal) return refusal
    if (uid === settings.demo.id) return refused('体验账号不能修改密码')
    // each start of the server gives the administrator the password from the settings again
    if (uid === settings.administrator.id) return refused(PASSWORD_IS_FIXED)
    const hash = await hashSecret(password)
    await db.transaction(async (tx) => {
      await useProof(tx, account!.telphone, proof)
      await update(tx, ACCOUNTS, { _id: uid }, { password: hash, token: [] })
    })
    // the user has tried the forgotten password several times, and must not wait now that he has a new one
    const counts = countsOf(account!.username, network)
    await takeBackTry(db, [counts.account, counts.network], { andFailuresIn: counts.accountHere })
    await callers.forget(uid)
    return { code: SIGNED_IN, msg: '密码修改成功' }
  },

  async checkCode(call, { telphone, code }) {
    const { refusal, proof } = await proofOf(call, telphone, code)
    return refusal ?? { code: SIGNED_IN, msg: '校验通过！', proof }
  },

  async checkToken({ db, token }) {
    const account = await accountOf(db, token)
    return account ? { code: SIGNED_IN, msg: TOKEN_VALID, userInfo: withoutSecrets(account) } : refused('未登录')
  },
}

/** The keys by which sign-ins are counted: for this account from this network, for the account, and for the network. */
const countsOf = (username: unknown, network: string) => ({
  accountHere: `login ${username} ${network}`.slice(0, 100),
  account: `login ${username}`.slice(0, 100),
  network: `login from ${network}`,
})

const refused = (msg: string): AccountReply => ({ code: REFUSED, msg })
const tooOften = (wait: number) => refused(`尝试过于频繁，请 ${wait} 秒后再试`)

/** Exchanges a code for a proof that the number is the user's. Many wrong codes make his whole network wait. */
async function proofOf({ db, network }: Call, telphone: unknown, code: unknown): Promise<Proved> {
  const key = `prove ${network}`
  const wait = await countTry(db, [{ key, freeTries: 50, maxSeconds: 60 }])
  if (wait) return { refusal: tooOften(wait) }
  const answer = await confirmCode(db, telphone, code)
  if (typeof answer === 'string') return { refusal: { code: WRONG_CODE, msg: unproved[answer] } }
  await takeBackTry(db, [key])
  return answer
}

const unproved: Record<Unproved, string> = { wrong: '验证码错误', over: '验证码已失效，请重新获取' }

type Proved = { proof: string; refusal?: undefined } | { refusal: AccountReply; proof?: undefined }

async function signedIn(db: Database, account: Doc, address: string, msg: string): Promise<AccountReply> {
  const latest = { last_login_ip: address, last_login_date: now() }
  const session = await openSession(db, account._id, latest)
  return { code: SIGNED_IN, msg, ...session, userInfo: withoutSecrets({ ...account, ...latest }) }
}

const TYPED_FIELDS = ['nickname', 'sex', 'birthday', 'city', 'clan', 'signature', 'images', 'lid', 'remark']

function newAccount(wish: Doc): Doc {
  const isShort = (value: unknown) => typeof value === 'number' || (typeof value === 'string' && value.length <= 500)
  const typed = TYPED_FIELDS.map((field) => [field, isShort(wish[field]) ? wish[field] : ''])
  return {
    ...emptyAccount(randomBytes(12).toString('hex')),
    ...Object.fromEntries(typed),
    login_ip_limit: '',
    token: [],
  }
}

const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

async function freeInviteCode(db: Database): Promise<string> {
  const code = Array.from({ length: 6 }, () => LETTERS[randomInt(LETTERS.length)]).join('')
  return (await findOne(db, ACCOUNTS, { my_invite_code: code })) ? freeInviteCode(db) : code
}
