/** What people look for, however they type, dictate or paste it: cut into words and matched in one way everywhere. */
import { phoneOf } from '#model/phone.ts'
import type { Filter } from '#model/request.ts'

/**
 * Dictation ends in a full stop, which nobody means, and some keyboards make wide blanks. A phone number is one word,
 * whatever stands between its digits.
 */
export const soughtIn = (text: string) => phoneOf(text.trim().replace(/[。．.，,！!？?]$/, '')).replace(/\s/g, ' ')

/** Where two blanks follow one another, the word between them is empty, and finds anything. */
export const wordsIn = (text: string) => soughtIn(text).split(' ')

/** What has each word in the field of its place, as `placed` says, or all of them in its name: that may have blanks. */
export const placedOrNamed = (text: string, placed: Filter, name: string): Filter =>
  soughtIn(text).includes(' ') ? { $and: [{ $or: [placed, { [name]: like(soughtIn(text)) }] }] } : placed

/** Finds a word anywhere in a field, in capital letters or not; its signs stand for themselves. */
export const like = (word: string) => ({ $regex: word.replace(/[\^$()*+?.\\|[\]{}]/g, '\\$&'), $options: '$i' })

/** What to offer of what the phone has: each word may have found its own field of a record, and only one is in sight. */
export function anyWordOf(text: string) {
  const words = wordsIn(text).filter(Boolean)
  return (...shown: unknown[]) => !words.length || shown.some((one) => words.some((word) => isLike(one, word)))
}

/** The same as `like`, of what the phone has already. */
export const isLike = (value: unknown, word: string) =>
  String(value ?? '')
    .toLowerCase()
    .includes(word.toLowerCase())
