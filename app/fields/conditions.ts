import { like, cleanSearchText } from '#app/common/request/search-text.ts'

/** Makes the filter for one field of the search form. Undefined if the user has left it empty. */
export type Condition = (value: unknown, upTo?: unknown) => unknown

export const isSet = (value: unknown) => value !== '' && value !== undefined && value !== null

/** Finds the text anywhere in the field, in small or capital letters. */
export const contains: Condition = (text) => (isSet(text) ? like(cleanSearchText(String(text))) : undefined)

/** Finds a choice by its id, which some records hold as a text, and others as a number. "1" does not find "10". */
export const exactly: Condition = (value) => {
  if (!isSet(value)) return undefined
  const number = Number(value)
  return Number.isNaN(number) ? value : { $in: [String(value), number] }
}

export const between: Condition = (from, to) =>
  isSet(from) || isSet(to) ? { ...(isSet(from) && { $gte: from }), ...(isSet(to) && { $lte: to }) } : undefined
