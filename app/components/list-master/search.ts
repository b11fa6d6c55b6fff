/** The request of a search: the rows of the list, narrowed by the words that the user types and by the filter form. */
import { ownerOf } from '#app/common/data/owner.ts'
import { readNumber } from '#model/typed-number.ts'
import { numberingOf } from '#model/numbers.ts'
import { isMobileNumber } from '#model/phone.ts'
import type { Datar, Filter, ZuvEvt } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { like, apartOrTogether, cleanSearchText, wordsIn } from '#app/common/request/search-text.ts'
import { takesNumber } from '#app/fields/index.ts'

/**
 * If the user types a number above 0, the search finds only values equal to it, even in a column for texts. Any
 * other word also finds longer texts that contain it.
 */
function condition(typed: string, column: Column) {
  const word = takesNumber(column) ? readNumber(typed) : typed
  return isExactNumber(word) && Number(word) > 0 ? Number(word) : like(word)
}

/** A number with more than 15 digits would be rounded, and found nowhere. A code such as 1E5 is no number. */
const isExactNumber = (word: string) => /^\+?[\d.]{1,15}$/.test(word)

const mayBeRecordNumber = (word: string) => /^[a-z\d-]{3,}$/i.test(word) && /\d/.test(word)

/**
 * The first word searches the first column, the second word the second. The whole text also searches the first column.
 * A mobile number searches only phone columns, if there are any. Record numbers also search the column that holds them.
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
    ...(mayBeRecordNumber(word) ? numbered.map(({ id }) => ({ [id]: like(word) })) : []),
  ])
  return apartOrTogether(text, oneOfEach(placed), first.id)
}

/** A record is found when it meets one condition of each list. */
function oneOfEach(lists: Filter[][]): Filter {
  const several = lists.filter(({ length }) => length > 1).map(($or) => ({ $or }))
  return Object.assign(several.length ? { $and: several } : {}, ...lists.filter(({ length }) => length === 1).flat())
}

const isPhone = ({ inputmode }: Pick<Column, 'inputmode'>) => inputmode === 'tel'

/** The first column for phone numbers, and the numbers in lists of people, such as contact persons. */
const phonesIn = (columns: Column[]) => [
  ...columns
    .filter(isPhone)
    .slice(0, 1)
    .map(({ id }) => id),
  ...columns.flatMap(({ id, items = [] }) => items.filter(isPhone).map(({ name }) => `${id}.${name}`)),
]

/** Typed words search the column that holds the record's name, and the columns after it. */
export function soughtColumns(fa: PageData): Column[] {
  const columns = columnsOf(fa)
  return columns.slice(
    Math.max(
      columns.findIndex(({ id }) => id === fa.nameColumn),
      0,
    ),
  )
}

/** A line is found by the goods that it refers to, or by its own name. */
export function filterOf(text: string, fa: PageData, { datar }: ZuvEvt): Filter {
  const { from, localField } = datar.lookupObj ?? {}
  // a list of open items shows the records of another table, `quote`
  if (!from || !localField) return wordFilter(text, soughtColumns(datar.tbname === fa.quote.tbname ? fa.quote : fa))
  if (!text.trim()) return {}
  const matchObj = { ...wordFilter(text, soughtColumns(fa.quote)), ...ownerOf(fa.quote) }
  return { $or: [{ [localField]: { $refersTo: { tbname: from, matchObj } } }, { name: like(cleanSearchText(text)) }] }
}

const fitsEveryText = (condition: any) => condition?.$regex === ''

/** The fields in a filter. A field within `$or` counts only if every alternative has it. */
const fieldsIn = (filter: Filter): string[] =>
  Object.entries(filter).flatMap(([id, one]) => {
    if (id === '$and') return (one as Filter[]).flatMap(fieldsIn)
    if (id !== '$or') return id
    const [first = [], ...others] = (one as Filter[]).map(fieldsIn)
    return first.filter((field) => others.every((ids) => ids.includes(field)))
  })

/** The user has changed the filter form: its new conditions replace the typed words that search the same fields. */
export function stillWanted(words: Filter, formBefore: Filter = {}, formNow: Filter = {}): Filter {
  const isChanged = (id: string) => id in formNow && JSON.stringify(formBefore[id]) !== JSON.stringify(formNow[id])
  return Object.fromEntries(Object.entries(words).filter(([id, one]) => !fieldsIn({ [id]: one }).some(isChanged)))
}

/** Some lists show the records of another table under other field names. Puts the stored names back. */
function asStored(filter: Filter, datar: Datar): Filter {
  const stored = Object.entries(filter).map(([id, one]) => {
    if (id === '$and' || id === '$or') return [id, (one as Filter[]).map((part) => asStored(part, datar))]
    const source = datar.projectObj?.[id]
    return [typeof source === 'string' && source.startsWith('$') ? source.slice(1) : id, one]
  })
  return Object.fromEntries(stored)
}

/** The conditions of the list come last, so that no search finds records beyond it. */
export function searchRequest(fa: PageData, listRequest: ZuvEvt, words: Filter): ZuvEvt {
  // in the form for new friends the user chooses whether he looks for people or for companies
  const chosen: ZuvEvt | undefined = fa.searchFilter && fa.searchTbnames?.find((one: any) => one.check)?.zuvEvt
  const { datar } = deepCopy(chosen ?? listRequest)
  const scope = { ...datar.matchObj, ...(chosen ? { _id: { $nin: [...da.ninIdArr] } } : {}) }
  const form: Filter = { ...fa.searchFilter }
  const typed = Object.fromEntries(
    Object.entries(asStored(words, datar)).filter(([id, word]) => !(fitsEveryText(word) && id in form)),
  )
  for (const id of fieldsIn(typed)) delete form[id]
  const conditions: Filter = { ...form, ...typed }
  const $and = [conditions, scope].flatMap((one: Filter) => (one.$and ?? []) as Filter[])
  const matchObj = { ...conditions, ...scope, ...($and.length ? { $and } : {}) }
  return { datar: { ...datar, matchObj, page: 1, pageSize: fa.pageSize }, isLoad: 'loading', list: [] }
}
