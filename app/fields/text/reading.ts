import { phoneOf } from '#model/phone.ts'
import type { Column } from '#model/table.ts'
import { titleOf } from '#app/tables.ts'
import { readNumber } from '#model/typed-number.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

type Typed = Pick<Column, 'inputmode'>

/** Text columns with a keyboard for numbers hold numbers. */
export const holdsNumber = ({ inputmode }: Typed) => inputmode === 'decimal' || inputmode === 'numeric'

/** Removes signs that users type or paste into phone numbers and amounts: 1,200元 becomes 1200. Other texts stay. */
export const readTyped = (text: string, column: Typed) =>
  column.inputmode === 'tel' ? phoneOf(text) : holdsNumber(column) ? readNumber(text) : text

export default {
  text: (value, { namesTable }) => (namesTable ? titleOf(String(value)) : words(value)),
  value: readTyped,
} satisfies Reading
