/** What a search asks the server for: what the list shows, narrowed by the typed words and the filter form. */
import { ownerOf } from '#app/common/data/owner.ts'
import { readNumber } from '#model/numeral.ts'
import { numberingOf } from '#model/numbers.ts'
import { isMobileNumber } from '#model/phone.ts'
import type { Datar, Filter, ZuvEvt } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { like, placedOrNamed, soughtIn, wordsIn } from '#app/common/request/like.ts'
import { takesNumber } from '#app/fields/index.ts'

/** In a column for numbers a number finds equal ones; any other word finds texts that contain it. */
function condition(typed: string, column: Column) {
  const word = takesNumber(column) ? readNumber(typed) : typed
  return Number(word) > 0 ? Number(word) : like(word)
}

/** Whether the word may be the number of a record, or a part of it. */
const isLikeNumber = (word: string) => /^[a-z\d-]{3,}$/i.test(word) && /\d/.test(word)

/**
 * The first word searches the first column, the second word the second one; or all together are found in the first. A
 * phone number is searched in all columns that hold such numbers, and the number of a record likewise.
 */
export function wordFilter(text: string, columns: Column[]): Filter {
  const [first] = columns
  if (!first) return {}
  const words = wordsIn(text).slice(0, columns.length)
  const phones = words.length === 1 && isMobileNumber(words[0]) ? phonesIn(columns) : []
  if (phones.length) return oneOfEach([phones.map((path) => ({ [path]: like(words[0]!) }))])
  const numbered = columns.filter(numberingOf)
  const placed = words.map((word, place) => [
    { [columns[place]!.id]: condition(word, columns[place]!) },
    ...(isLikeNumber(word) ? numbered.map(({ id }) => ({ [id]: like(word) })) : []),
  ])
  return placedOrNamed(text, oneOfEach(placed), first.id)
}

/** Of each list one condition has to hold. */
function oneOfEach(lists: Filter[][]): Filter {
  const several = lists.filter(({ length }) => length > 1).map(($or) => ({ $or }))
  return Object.assign(several.length ? { $and: several } : {}, ...lists.filter(({ length }) => length === 1).flat())
}

const isPhone = ({ inputmode }: Pick<Column, 'inputmode'>) => inputmode === 'tel'

/** The contact's own number, and those of the people who speak for it. */
const phonesIn = (columns: Column[]) => [
  ...columns
    .filter(isPhone)
    .slice(0, 1)
    .map(({ id }) => id),
  ...columns.flatMap(({ id, items = [] }) => items.filter(isPhone).map(({ name }) => `${id}.${name}`)),
]

/** The columns that words search: from the one on by which people call the records. */
export function soughtColumns(fa: PageData): Column[] {
  const columns = columnsOf(fa)
  return columns.slice(
    Math.max(
      columns.findIndex(({ id }) => id === fa.calledBy),
      0,
    ),
  )
}

/** Lines are found by the goods that they name, and free lines by their own name. */
export function filterOf(text: string, fa: PageData, { datar }: ZuvEvt): Filter {
  const { from, localField } = datar.lookupObj ?? {}
  // open items are another table's records
  if (!from || !localField) return wordFilter(text, soughtColumns(datar.tbname === fa.quote.tbname ? fa.quote : fa))
  if (!text.trim()) return {}
  const matchObj = { ...wordFilter(text, soughtColumns(fa.quote)), ...ownerOf(fa.quote) }
  return { $or: [{ [localField]: { $refersTo: { tbname: from, matchObj } } }, { name: like(soughtIn(text)) }] }
}

const asksNothing = (condition: any) => condition?.$regex === '' // such a pattern fits every text

/** The fields about which a filter asks; of several alternatives (`$or`) those about which each of them asks. */
const fieldsIn = (filter: Filter): string[] =>
  Object.entries(filter).flatMap(([id, one]) => {
    if (id === '$and') return (one as Filter[]).flatMap(fieldsIn)
    if (id !== '$or') return id
    const [first = [], ...others] = (one as Filter[]).map(fieldsIn)
    return first.filter((field) => others.every((ids) => ids.includes(field)))
  })

/** The typed words that still count after a change in the search form: not those whose field the user has filled in. */
export function stillWanted(words: Filter, before: Filter = {}, after: Filter = {}): Filter {
  const isChanged = (id: string) => id in after && JSON.stringify(before[id]) !== JSON.stringify(after[id])
  return Object.fromEntries(Object.entries(words).filter(([id, one]) => !fieldsIn({ [id]: one }).some(isChanged)))
}

/** Where the page shows another table's records, their fields have other names on the server. */
function asStored(filter: Filter, datar: Datar): Filter {
  const stored = Object.entries(filter).map(([id, one]) => {
    if (id === '$and' || id === '$or') return [id, (one as Filter[]).map((part) => asStored(part, datar))]
    const source = datar.projectObj?.[id]
    return [typeof source === 'string' && source.startsWith('$') ? source.slice(1) : id, one]
  })
  return Object.fromEntries(stored)
}

/** Searches only among what the list itself shows. */
export function searchRequest(fa: PageData, own: ZuvEvt, words: Filter): ZuvEvt {
  const source: ZuvEvt | undefined = fa.searchFilter && fa.searchTbnames?.find((one: any) => one.check)?.zuvEvt
  const { datar } = deepCopy(source ?? own)
  const scope = { ...datar.matchObj, ...(source ? { _id: { $nin: [...da.ninIdArr] } } : {}) }
  const form: Filter = { ...fa.searchFilter }
  const typed = Object.fromEntries(
    Object.entries(asStored(words, datar)).filter(([id, word]) => !(id in form && asksNothing(word))),
  )
  for (const id of fieldsIn(typed)) delete form[id]
  const asked: Filter = { ...form, ...typed }
  const $and = [asked, scope].flatMap((one: Filter) => (one.$and ?? []) as Filter[])
  const matchObj = { ...asked, ...scope, ...($and.length ? { $and } : {}) }
  return { datar: { ...datar, matchObj, page: 1, pageSize: fa.pageSize }, isLoad: 'loading', list: [] }
}
