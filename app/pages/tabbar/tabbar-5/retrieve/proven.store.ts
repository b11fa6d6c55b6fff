/**
 * Who has just proved a phone number elsewhere need not do so again to have its closed account back, and the password that
 * he has chosen there becomes its own.
 */
import { redirectTo } from '#app/kit/pages.ts'

export const proven = { telphone: '', proof: '', password: '' }

/** In place of the page in front: from there the way back leads to the sign-in. */
export function goRestore(telphone: string, proof = '', password = '') {
  Object.assign(proven, { telphone, proof, password })
  return redirectTo('/pages/tabbar/tabbar-5/retrieve/retrieve')
}
