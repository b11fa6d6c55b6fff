import { isNumeric } from '#model/amount.ts'
import type { Column } from '#model/table.ts'
import { choicesOf } from '../choices.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

export const choiceText = (value: unknown, column: Column) =>
  choicesOf(column).find(({ _id }) => String(_id) === String(value))?.name ?? words(value)

/** The filter for records whose choice has this text in its name. Records hold the choice's id, as text or number. */
export const choicesWith = (text: string, column: Column) => {
  const wanted = text.toLowerCase()
  const ids = choicesOf(column).flatMap(({ name, _id }) => (name.toLowerCase().includes(wanted) ? [_id] : []))
  return ids.length ? { $in: ids.flatMap((id) => (isNumeric(id) ? [String(id), Number(id)] : [id])) } : undefined
}

export default {
  find: choicesWith,
  text: choiceText,
  value: (text, column) => choicesOf(column).find(({ name, _id }) => [name, String(_id)].includes(text))?._id,
} satisfies Reading
