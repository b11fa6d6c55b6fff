/** What a search asks for: the list's own request, or that of another table, with the typed words and the filter form. */
import { ownerOf } from '#app/common/data/owner.ts'
import { readNumber } from '#model/numeral.ts'
import { isMobileNumber, phoneOf } from '#model/phone.ts'
import type { Filter, ZuvEvt } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { like } from '#app/common/request/like.ts'
import { takesNumber } from '#app/fields/index.ts'

/** A number finds its like, any other word what contains it. */
function condition(typed: string, column: Column) {
  const word = takesNumber(column) ? readNumber(typed) : typed
  return Number(word) > 0 ? Number(word) : like(word)
}

/** Words filter the columns in their order. A phone number alone, however it is written, finds whose it is. */
export function wordFilter(text: string, columns: Column[]): Filter {
  const words = phoneOf(text)
  const phones = isMobileNumber(words) ? phonesIn(columns) : []
  const asked = phones.map((path) => ({ [path]: like(words) }))
  if (asked.length) return asked.length > 1 ? { $or: asked } : asked[0]!
  return Object.fromEntries(
    words
      .split(' ')
      .slice(0, columns.length)
      .map((word, place) => [columns[place]!.id, condition(word, columns[place]!)]),
  )
}

const isPhone = ({ inputmode }: Pick<Column, 'inputmode'>) => inputmode === 'tel'

/** The first is somebody's own; a company has more, with those who speak for it. */
const phonesIn = (columns: Column[]) => [
  ...columns
    .filter(isPhone)
    .slice(0, 1)
    .map(({ id }) => id),
  ...columns.flatMap(({ id, items = [] }) => items.filter(isPhone).map(({ name }) => `${id}.${name}`)),
]

/** Lines are known by the record that they refer to, and free ones by a name of their own. */
export function filterOf(text: string, fa: PageData, { datar }: ZuvEvt): Filter {
  const { from, localField } = datar.lookupObj ?? {}
  if (!from || !localField) return wordFilter(text, columnsOf(fa))
  if (!text.trim()) return {}
  const matchObj = { ...wordFilter(text, columnsOf(fa.quote)), ...ownerOf(fa.quote) }
  return { $or: [{ [localField]: { $refersTo: { tbname: from, matchObj } } }, { name: like(text.trim()) }] }
}

const asksNothing = (condition: any) => condition?.$regex === ''

/** The typed words that stand after the filter form has changed: in a field of both, the newer wish counts. */
export const stillWanted = (words: Filter, before: Filter = {}, after: Filter = {}): Filter =>
  Object.fromEntries(
    Object.entries(words).filter(([id]) => !(id in after) || JSON.stringify(before[id]) === JSON.stringify(after[id])),
  )

/** The scope of the list's own request always holds, whatever the user asks for. */
export function searchRequest(fa: PageData, own: ZuvEvt, words: Filter): ZuvEvt {
  const source: ZuvEvt | undefined = fa.searchFilter && fa.searchTbnames?.find((one: any) => one.check)?.zuvEvt
  const { datar } = deepCopy(source ?? own)
  const scope = { ...datar.matchObj, ...(source ? { _id: { $nin: [...da.ninIdArr] } } : {}) }
  const typed = Object.entries(words).filter(([id, word]) => !(id in (fa.searchFilter ?? {}) && asksNothing(word)))
  const matchObj = { ...fa.searchFilter, ...Object.fromEntries(typed), ...scope }
  return { datar: { ...datar, matchObj, page: 1, pageSize: fa.pageSize }, isLoad: 'loading', list: [] }
}
