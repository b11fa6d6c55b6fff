import { phoneOf } from '#model/phone.ts'
import type { Column } from '#model/table.ts'
import { titleOf } from '#app/tables.ts'
import { readNumber } from '#model/numeral.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

type Typed = Pick<Column, 'inputmode'>

/** Some records hold their numbers as texts. */
export const holdsNumber = ({ inputmode }: Typed) => inputmode === 'decimal' || inputmode === 'numeric'

/** Makes a phone number or a number of a text in a field for such. */
export const read = (text: string, column: Typed) =>
  column.inputmode === 'tel' ? phoneOf(text) : holdsNumber(column) ? readNumber(text) : text

export default {
  text: (value, { namesTable }) => (namesTable ? titleOf(String(value)) : words(value)),
  value: read,
} satisfies Reading
