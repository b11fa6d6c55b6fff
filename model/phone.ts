export const MOBILE_NUMBER = /^1[3-9]\d{9}$/
export const isMobileNumber = (value: unknown) => MOBILE_NUMBER.test(String(value))

/** Spaces, dashes, dots, brackets, and invisible signs that are copied along from an address book. */
const DECORATION = /[\s\-\u2010-\u2015().\u200b-\u200f\u202a-\u202e\u2060-\u2069]/g
const CHINA = /^(\+|00)?86(?=1\d{10}$)/
const LONGEST = 100

/** Reads "+86 130 0000 0002" as 13000000002. Any other text stays as the user has typed it. */
export function phoneOf<Typed>(typed: Typed): Typed | string {
  if (typeof typed !== 'string' || typed.length > LONGEST) return typed
  const digits = typed.normalize('NFKC').replace(DECORATION, '').replace(CHINA, '')
  return isMobileNumber(digits) ? digits : typed
}

/** In a number such as 137****0077 the server has hidden digits. The app must not copy this number into a record. */
export const isMaskedNumber = (value: unknown) => /\d\*{4}\d{4}$/.test(String(value))
