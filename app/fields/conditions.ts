import { like, soughtIn } from '#app/common/request/like.ts'

/** Makes the server's filter for a field from what the user has entered in the search form; none if that is empty. */
export type Condition = (value: unknown, upTo?: unknown) => unknown

export const isSet = (value: unknown) => value !== '' && value !== undefined && value !== null

/** The text may stand anywhere in the field, in small or in capital letters. */
export const contains: Condition = (text) => (isSet(text) ? like(soughtIn(String(text))) : undefined)

/** For choices, which some records hold as texts and others as numbers. "1" does not find "10". */
export const exactly: Condition = (value) => {
  if (!isSet(value)) return undefined
  const number = Number(value)
  return Number.isNaN(number) ? value : { $in: [String(value), number] }
}

/** For a range, such as dates or amounts. Either bound may be missing. */
export const between: Condition = (from, to) =>
  isSet(from) || isSet(to) ? { ...(isSet(from) && { $gte: from }), ...(isSet(to) && { $lte: to }) } : undefined
