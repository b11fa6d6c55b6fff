/** Sends a code by text message, with which the user then proves that the phone number is his. */
import { phoneOf } from '#model/phone.ts'
import { isPhone, sendCode } from '#cloud/account/code.ts'
import type { Call } from '#cloud/call.ts'
import { Refusal } from '#cloud/store/index.ts'

export default async function sendTextMessage(call: Call) {
  const mobile = phoneOf(call.body.mobile)
  if (!isPhone(mobile)) throw new Refusal('手机格式有误', 400)
  await sendCode(call, mobile)
  return { code: 0, msg: '验证码已发送' }
}
