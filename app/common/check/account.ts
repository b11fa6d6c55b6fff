/** Checks what the user types on the account pages, and tells him what is wrong. */
import { isMobileNumber } from '#model/phone.ts'
import { toast } from '#app/kit/dialogs.ts'

const unless = (message: string, isGood: (text: string) => boolean) => (text: string) => {
  const good = isGood(text ?? '')
  if (!good) toast(message)
  return good
}

export const account = {
  telphone: unless('手机格式有误', isMobileNumber),
  password: unless('密码长度不能小于六位', (text) => text.length >= 6),
  code: unless('验证码长度不符', (text) => text.length === 6),
}
