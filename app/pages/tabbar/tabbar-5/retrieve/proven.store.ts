/**
 * The user has proved his phone number on the page before, and chosen a password there. He need do neither again to have
 * his closed account back.
 */
import { redirectTo } from '#app/kit/pages.ts'

export const proven = { telphone: '', proof: '', password: '' }

/** Replaces the page in front, so that the way back leads to the sign-in. */
export function goRestore(telphone: string, proof = '', password = '') {
  Object.assign(proven, { telphone, proof, password })
  return redirectTo('/pages/tabbar/tabbar-5/retrieve/retrieve')
}
