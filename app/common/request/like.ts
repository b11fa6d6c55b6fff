/** What people look for, however they type, dictate or paste it: cut into words and matched in one way everywhere. */
import { phoneOf } from '#model/phone.ts'

/** Dictation ends in a full stop, which nobody means. A phone number is one word, whatever stands between its digits. */
export const soughtIn = (text: string) => phoneOf(text.trim().replace(/[。．.，,！!？?]$/, ''))

/** Wide blanks part words, too. Where two blanks follow one another, the word between them is empty, and finds anything. */
export const wordsIn = (text: string) => soughtIn(text).split(/\s/)

/** Finds a word anywhere in a field, in capital letters or not; its signs stand for themselves. */
export const like = (word: string) => ({ $regex: word.replace(/[\^$()*+?.\\|[\]{}]/g, '\\$&'), $options: '$i' })

/** The same of what the phone has already. */
export const isLike = (value: unknown, word: string) =>
  String(value ?? '')
    .toLowerCase()
    .includes(word.toLowerCase())
