import type { Column } from '#model/table.ts'
import { choicesOf } from '../choices.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

/** Records hold a choice's id as text or as number. */
export const choiceText = (value: unknown, column: Column) =>
  choicesOf(column).find(({ _id }) => String(_id) === String(value))?.name ?? words(value)

export default {
  text: choiceText,
  value: (text, column) => choicesOf(column).find(({ name, _id }) => [name, String(_id)].includes(text))?._id,
} satisfies Reading
