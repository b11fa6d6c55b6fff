/** Answers of the server when a user signs in, registers or changes his account. */
import type { Doc } from './request.ts'

export const SIGNED_IN = 0
export const REFUSED = 1
export const WRONG_CODE = 2
/** The phone number belongs to a closed account. The user restores this account, or registers a new one with `anew`. */
export const CAN_BE_RESTORED = 3
export const RESTORABLE = '该手机号有一个已注销的账号，30天内可以恢复，账号里的组织和记录也会一起回来。'

/** A user's name until he chooses one. */
export const UNNAMED = '小Vesi'

export interface AccountReply {
  code: typeof SIGNED_IN | typeof REFUSED | typeof WRONG_CODE | typeof CAN_BE_RESTORED
  msg: string
  token?: string
  tokenExpired?: number
  userInfo?: Doc
  /** Given to a user who has typed the right code. In one later request it proves that the phone number is his. */
  proof?: string
}

/** Sent with a change of the account: the `proof` from an earlier answer. */
export const PROOF_KEY = 'phone_proof'

/** Sent when a user takes back a closed account: the id of his newer account, which the server then closes. */
export const REPLACES_KEY = 'replaces'

export const PASSWORD_IS_FIXED = '管理员的密码由服务器设置决定'

/** The answer of `checkToken` to a valid token. Pages compare the text. */
export const TOKEN_VALID = 'token校验通过'

/** Stands in front of the user name and phone number of a closed account. */
export const CLOSED = 'del_'
