/** What the server answers when a user signs in, registers or changes his account. */
import type { Doc } from './request.ts'

export const SIGNED_IN = 0
export const REFUSED = 1
/** The typed code is not the one that was sent to the number. */
export const WRONG_CODE = 2
/** An account of this number was closed, and can be had back. A user who wants a new one instead sends `anew`. */
export const CAN_BE_RESTORED = 3
export const RESTORABLE = '该手机号有一个已注销的账号，30天内可以恢复，账号里的组织和记录也会一起回来。'

/** A user's name until he chooses one. */
export const UNNAMED = '小Vesi'

export interface AccountReply {
  code: typeof SIGNED_IN | typeof REFUSED | typeof WRONG_CODE | typeof CAN_BE_RESTORED
  msg: string
  token?: string
  /** When the sign-in ends, in milliseconds since 1970. */
  tokenExpired?: number
  userInfo?: Doc
  /** Proves later on, and once, that the user has typed the code that was sent to this number. */
  proof?: string
}

/** The field in which the app sends that `proof` along when the user changes his account. */
export const PROOF_KEY = 'phone_proof'

/** The field in which a user who takes back a closed account names the newer one with his number, to be closed. */
export const REPLACES_KEY = 'replaces'

/** The refusal to change the administrator's password in the app. */
export const FIXED_PASSWORD = '管理员的密码由服务器设置决定'

/** What `checkToken` says of a valid token; pages compare the text. */
export const TOKEN_VALID = 'token校验通过'

/** When an account is closed, the server puts this in front of its user name and phone number. */
export const CLOSED = 'del_'
