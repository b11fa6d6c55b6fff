/** What a cell shows of what a record holds, and what a typed, pasted or imported text becomes. */
import { isNumeric, plain } from '#model/amount.ts'
import { formatDate, timeOf } from '#model/dates.ts'
import type { Column, ColumnItem } from '#model/table.ts'
import { choicesOf } from '#app/fields/choices.ts'
import { fieldOf } from '#app/fields/index.ts'
import { asNumeral } from '#app/fields/number/numeral.ts'
import { isOn } from '#app/fields/onOff.ts'

interface Kind {
  text: (value: any, column: Column) => string
  /** Undefined when the text means nothing here; without it no text does. */
  value?: (text: string, column: Column) => unknown
}

/** Other programs write 2025年6月5日 or 2025.6.5. */
const day = (text: string) => text.replace(/^(\d{4})[年.](\d{1,2})[月.](\d{1,2})日?/, '$1-$2-$3')

const time = (pattern: string): Kind => ({
  text: (value) => (Number.isNaN(timeOf(value)) ? words(value) : formatDate(value, pattern).data),
  value: (text) => (Number.isNaN(timeOf(day(text))) ? undefined : timeOf(day(text))),
})

const chosen = (column: Column, value: unknown) =>
  choicesOf(column).find(({ _id }) => String(_id) === String(value))?.name ?? words(value)

const onOff: Kind = {
  text: (value, { id }) => (id === 'sex' ? (isOn(value) ? '男' : '女') : isOn(value) ? '是' : '否'),
  value: (text) => (['1', '是', '男'].includes(text) ? '1' : ['0', '否', '女'].includes(text) ? '0' : undefined),
}

const count = (unit: string): Kind => ({
  text: (value) => (Array.isArray(value) && value.length ? `共${value.length}${unit}` : ''),
})

const kinds: Record<string, Kind> = {
  calendar: time('YYYY-MM-DD'),
  date: { ...time('YYYY-MM-DD'), value: (text) => text },
  datetime: { ...time('YYYY-MM-DD hh:mm'), value: (text) => text },
  radioGroup: {
    text: (value, column) => chosen(column, value),
    value: (text, column) => choicesOf(column).find(({ name, _id }) => [name, String(_id)].includes(text))?._id,
  },
  checkGroup: {
    text: (value, column) =>
      [value]
        .flat()
        .map((one) => chosen(column, one))
        .join(','),
  },
  switch: onOff,
  checkbox: onOff,
  radio: onOff,
  selArray: count('项'),
  cardArray: count('项'),
  file: count('个文件'),
  image: { text: (value) => (value.length ? '图片' : '') },
  array: {
    text: (value, { items }) =>
      [value]
        .flat()
        .map((one) => elementText(one, items))
        .join(', '),
  },
  cardObj: { text: words },
  selSupplierArr: { text: words },
}

/** The fields of an element in the order in which its form shows them. */
const elementText = (element: any, items: ColumnItem[] = []) =>
  items.length && typeof element === 'object'
    ? items
        .map(
          ({ name, source }) =>
            source?.find(({ _id }) => String(_id) === String(element?.[name]))?.name ?? element?.[name],
        )
        .map(words)
        .filter(Boolean)
        .join(' ')
    : words(element)

const usual: Kind = { text: words, value: (text) => text }

/** Other programs hand over their sums as they show them: ¥1,234.50. */
const numeral: Kind = { text: words, value: (text) => asNumeral(text.replace(/^([-+]?)\s*[¥￥]\s*/, '$1')) }

const kindOf = ({ type }: Column) =>
  Object.hasOwn(kinds, type) ? kinds[type]! : fieldOf(type).numeric ? numeral : usual

export const isEmpty = (value: unknown) => value === '' || value === undefined || value === null

export const textOf = (value: unknown, column: Column) => (isEmpty(value) ? '' : kindOf(column).text(value, column))

/** Undefined when this column cannot take the text. */
export const valueOf = (text: string, column: Column) =>
  text === '' ? (kindOf(column).value ? '' : undefined) : kindOf(column).value?.(text, column)

/** Lists and records as a line of words; numbers never with an exponent. */
function words(value: unknown): string {
  if (isEmpty(value)) return ''
  if (typeof value === 'number') return isNumeric(value) ? plain(value) : ''
  if (typeof value !== 'object') return String(value)
  return Object.values(value as object)
    .map(words)
    .filter(Boolean)
    .join(' ')
}
