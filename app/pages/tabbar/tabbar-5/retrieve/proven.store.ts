/** Hands a proved phone number, and the new password, to the page on which the user gets his closed account back. */
import { redirectTo } from '#app/kit/pages.ts'

export const proven = { telphone: '', proof: '', password: '' }

/** Replaces the page in front, so that the way back leads to the sign-in. */
export function goRestore(telphone: string, proof = '', password = '') {
  Object.assign(proven, { telphone, proof, password })
  return redirectTo('/pages/tabbar/tabbar-5/retrieve/retrieve')
}
