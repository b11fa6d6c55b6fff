/** Search texts, whether typed, dictated or pasted: cut into words, and compared in the same way everywhere. */
import { phoneOf } from '#model/phone.ts'
import type { Filter } from '#model/request.ts'

/** Drops a full stop or the like at the end, and the spaces in a phone number. Wide spaces become normal. */
export const cleanSearchText = (text: string) =>
  phoneOf(text.trim().replace(/[。．.，,！!？?]$/, '')).replace(/\s/g, ' ')

/**
 * Two spaces give an empty word, which fits every text. Where each word searches a column of its own, the user can skip
 * a column in this way.
 */
export const wordsIn = (text: string) => cleanSearchText(text).split(' ')

/** Finds records with each word in a field of its own (`apart`), or with the whole text, spaces included, in `name`. */
export const apartOrTogether = (text: string, apart: Filter, name: string): Filter =>
  // `$and` lets a caller join this with a filter that has an `$or` already
  cleanSearchText(text).includes(' ') ? { $and: [{ $or: [apart, { [name]: like(cleanSearchText(text)) }] }] } : apart

/** Finds a word anywhere in a field, in small or capital letters. A sign such as "*" in the word stands for itself. */
export const like = (word: string) => ({ $regex: word.replace(/[\^$()*+?.\\|[\]{}]/g, '\\$&'), $options: '$i' })

/**
 * A combo box offers the choices that contain at least one of the typed words. The server may have found the rest of
 * the words in fields that the box does not show.
 */
export function anyWordOf(text: string) {
  const words = wordsIn(text).filter(Boolean)
  return (...shown: unknown[]) => !words.length || shown.some((one) => words.some((word) => isLike(one, word)))
}

/** The same as `like`, for values on the phone. */
export const isLike = (value: unknown, word: string) =>
  String(value ?? '')
    .toLowerCase()
    .includes(word.toLowerCase())
