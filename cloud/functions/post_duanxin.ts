/** Sends a code by text message to a phone number. */
import { phoneOf } from '#model/phone.ts'
import { isPhone, sendCode } from '#cloud/account/code.ts'
import type { Call } from '#cloud/call.ts'
import { Refusal } from '#cloud/store/index.ts'

export default async function sendTextMessage({ db, settings, body, network }: Call) {
  const mobile = phoneOf(body.mobile)
  if (!isPhone(mobile)) throw new Refusal('手机格式有误', 400)
  await sendCode(db, settings, mobile, network)
  return { code: 0, msg: '验证码已发送' }
}
