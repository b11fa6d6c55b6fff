import type { Column, ColumnItem } from '#model/table.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

export function partsOf(row: any, { items = [] }: Pick<Column, 'items'>): string[] {
  if (!row || typeof row !== 'object') return [words(row)]
  return items.length ? items.map((item) => words(nameOf(row[item.name], item))) : Object.values(row).map(words)
}

const nameOf = (value: unknown, { source }: ColumnItem) =>
  source?.find(({ _id }) => String(_id) === String(value))?.name ?? value

/** Matches a name alone. If numbers or other words stand beside it, the app cannot tell which fields they belong to. */
const NAME = /^([^\s\d,，、;；/]+|[a-z][a-z .'-]*)$/i

/** Turns a pasted name into a list with one entry. Users often paste only the names of people or certificates. */
function elementNamed(text: string, { items = [] }: Column) {
  if (items[0]?.name !== 'name' || !NAME.test(text)) return undefined
  return [Object.fromEntries(items.map(({ name }, at) => [name, at ? '' : text]))]
}

export default {
  text: (value, column) =>
    [value]
      .flat()
      .map((one) => partsOf(one, column).filter(Boolean).join(' '))
      .join(', '),
  value: elementNamed,
  hasSeveralInputs: true,
} satisfies Reading
