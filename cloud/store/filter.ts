import type { Filter } from '#model/request.ts'
import { OPEN, type Source } from './collections.ts'
import { valueInSql, partsOf } from './path.ts'
import { conditionWithinTimeLimit } from './time-limit.ts'
import { all, any, json, name, sql } from './sql.ts'
import { Refusal, type Sql } from './types.ts'

type SearchedTable = Pick<Source, 'keys' | 'shows'> & Partial<Pick<Source, 'parts' | 'tableNamed'>>

/** Turns a request's filter into SQL, which doesn't fail on records without a field or with a value of another type. */
export function where(filter: Filter, table: SearchedTable, depth = 0): Sql {
  if (depth > 8) throw new Refusal('查询条件嵌套过深', 400)
  const conditions = Object.entries(asFilter(filter))
  const hasManyConditions = depth > 1 || conditions.length > FEW
  return all(
    conditions.map(([path, condition]) => {
      if (path === '$open') return isOpen(table)
      if (path !== '$or' && path !== '$and') {
        const field = fieldOf(partsOf(path), table)
        const test = holds(field, condition, depth)
        if (isQuick(field, condition, hasManyConditions)) return test
        const pieces = table.parts?.get(path)
        return pieces
          ? all([mayContain(pieces, condition), conditionWithinTimeLimit(test)])
          : conditionWithinTimeLimit(test)
      }
      if (!Array.isArray(condition)) throw new Refusal(`${path} 需要一个条件列表`, 400)
      // if one branch has no index of text pieces, all records are read anyway: indexes of other branches don't help
      const innerTable =
        path === '$or' && !condition.every((one) => hasPart(one, table)) ? { ...table, parts: undefined } : table
      const parts = condition.map((one) => where(one, innerTable, depth + 1))
      return (path === '$or' ? any : all)(condition.length > FEW ? parts.map(conditionWithinTimeLimit) : parts)
    }),
  )
}

/**
 * Finds records that are not settled. If `used`, `rest` or `dueAmount` is hidden from the user, he finds none, because a
 * match would tell him that something is owed.
 */
const isOpen = ({ shows }: SearchedTable) => (['used', 'rest', 'dueAmount'].every(shows ?? Boolean) ? OPEN : sql`false`)

const hasPart = (filter: unknown, { parts }: SearchedTable) =>
  isObject(filter) && Object.keys(filter).some((field) => parts?.has(field))

/** Up to this many conditions, or values in a list, are compared in next to no time. */
const FEW = 20

/** Whether the database tests a condition quickly. Slow conditions look at the clock, and give up in time. */
const isQuick = ({ text, number, isDeep }: Field, condition: unknown, areMany: boolean) =>
  text || number ? !isSlow(condition, Boolean(text)) : !isSlow(condition) && !isDeep && !areMany

export const isOnIndex = (path: string, condition: unknown, { keys }: SearchedTable) =>
  (path === '_id' || keys.has(path)) && !isSlow(condition, true)

const SLOW = ['$regex', '$elemMatch', '$refersTo']

/** Long lists are slow, except ids with an index, such as those of the goods on a long voucher. */
const isSlow = (condition: unknown, isIndexed = false): boolean =>
  isObject(condition) &&
  Object.entries(condition).some(
    ([name, wanted]) =>
      SLOW.includes(name) || (Array.isArray(wanted) && wanted.length > 99 && !(isIndexed && wanted.every(isKey))),
  )

/** Whether this value can be in an index. Long texts are left out. */
const isKey = (value: unknown) => typeof value === 'string' && value.length > 0 && value.length <= 100

interface Field {
  whole: Sql
  /** The stored value, or a list of values at a path like `detail.n`. If the path is missing, `whole` is null. */
  value: Sql
  /** Whether the value, or any element if it is a list, passes `test`. `inList` tests whole lists faster. */
  some(test: (value: Sql) => Sql, inList?: (list: Sql) => Sql): Sql
  /** The same value from an indexed column or expression. Missing if the field has no index. */
  text?: Sql
  number?: Sql
  isDeep?: boolean
  tableNamed?: Source['tableNamed']
}

function fieldOf(path: string[], { keys, shows, tableNamed }: SearchedTable): Field {
  const whole = valueInSql(path.slice(0, 1), shows)
  if (shows && !shows(path[0])) return { whole, value: whole, some: () => sql`false`, tableNamed }
  if (path.length > 1) {
    const value = sql`jsonb_path_query_array(doc, ${`${jsonpath(path)}[*]`}::jsonpath)`
    const whole = sql`case when jsonb_path_exists(doc, ${jsonpath(path)}::jsonpath) then ${value} end`
    return { whole, value, some: (test, inList = elementThat(test)) => inList(value), tableNamed, isDeep: true }
  }
  return {
    tableNamed,
    whole,
    value: whole,
    some: (test, inList = elementThat(test)) => sql`
      case jsonb_typeof(${whole}) when 'array' then ${inList(whole)} else ${test(whole)} end`,
    text: path[0] === '_id' ? sql`_id` : keys.get(path[0]),
    number: path[0] === 'register_date' && keys.size ? name(path[0]) : undefined,
  }
}

const jsonpath = (path: string[]) => `$${path.map((part) => `.${JSON.stringify(part)}`).join('')}`

const elementThat = (test: (value: Sql) => Sql) => (list: Sql) => someElement(list, test)

const someElement = (list: Sql, test: (value: Sql) => Sql) =>
  sql`exists (select from jsonb_array_elements(${list}) as element(doc) where ${test(sql`doc`)})`

function holds(field: Field, condition: unknown, depth: number): Sql {
  if (!isOperators(condition)) return isOneOf(field, [condition])
  return all(
    Object.entries(condition).map(([name, wanted]) => {
      const operator = operators.get(name)
      if (!operator) throw new Refusal(`未知的查询条件 ${name.slice(0, 60)}`, 400)
      return operator(field, wanted, depth)
    }),
  )
}

const isOperators = (condition: unknown): condition is Record<string, unknown> =>
  isObject(condition) && Object.keys(condition).some((key) => key.startsWith('$'))

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function asFilter(value: unknown): Filter {
  if (!isObject(value)) throw new Refusal('查询条件有误', 400)
  return value
}

const operators = new Map<string, (field: Field, wanted: unknown, depth: number) => Sql>([
  ['$ne', (field, wanted) => sql`(${isOneOf(field, [wanted])}) is not true`], // also if the field is missing
  ['$in', (field, wanted) => isOneOf(field, asList(wanted))],
  ['$nin', (field, wanted) => sql`(${isOneOf(field, asList(wanted))}) is not true`],
  ['$gt', range(sql`>`)],
  ['$gte', range(sql`>=`)],
  ['$lt', range(sql`<`)],
  ['$lte', range(sql`<=`)],
  ['$regex', contains],
  ['$options', () => sql`true`], // a search never minds the case
  ['$refersTo', refersTo],
  [
    '$elemMatch',
    ({ value }, wanted, depth) => {
      const list = sql`case jsonb_typeof(${value}) when 'array' then ${value} else '[]' end`
      if (isOperators(wanted)) return someElement(list, (one) => holds(element(one), wanted, depth + 1))
      const matches = where(wanted as Filter, { keys: new Map() }, depth + 1)
      return someElement(list, (one) => sql`jsonb_typeof(${one}) = 'object' and ${matches}`)
    },
  ],
])

/** Finds records by another one to which they refer: lines by the name of their goods, for example. */
function refersTo({ some, text, tableNamed }: Field, wanted: unknown, depth: number): Sql {
  const { tbname, matchObj } = asFilter(wanted)
  if (!tableNamed || typeof tbname !== 'string') throw new Refusal('$refersTo 需要数据表和条件', 400)
  const source = tableNamed(tbname)
  const matches = all([source.rows ?? sql`true`, where(asFilter(matchObj), source, depth + 1)])
  const refers = (id: Sql) =>
    sql`${id} in (select ${conditionWithinTimeLimit(sql`_id`)} from ${source.table} where ${matches})`
  return text ? refers(text) : some((value) => refers(sql`ref(${value})`))
}

const element = (value: Sql): Field => ({ whole: value, value, some: (test) => test(value) })

function asList(wanted: unknown): unknown[] {
  if (!Array.isArray(wanted)) throw new Refusal('$in 和 $nin 需要一个列表', 400)
  return wanted
}

/** Each value is also found in lists. A number is also found as a text, since typed numbers are often stored so. */
function isOneOf(field: Field, wanted: unknown[]): Sql {
  const texts = wanted.filter((one) => typeof one === 'string')
  const numbers = wanted.filter((one) => typeof one === 'number')
  const others = wanted.filter((one) => typeof one !== 'string' && typeof one !== 'number')
  const conditions = others.map((one) => isExactly(field, one))
  if (texts.length) conditions.push(isText(field, texts))
  if (numbers.length) conditions.push(isNumber(field, numbers))
  return any(conditions)
}

/** Compares a single wanted number with a stored number directly, which is quicker than by `num`. */
function isNumber({ value, some, isDeep }: Field, wanted: number[]): Sql {
  const isWanted = (one: Sql) => sql`num(${one}) = any(${wanted}::numeric[])`
  const inList = (list: Sql) =>
    wanted.length > FEW ? someElement(list, isWanted) : sql`holds_number(${list}, ${wanted}::numeric[])`
  if (isDeep || wanted.length > 1) return some(isWanted, inList)
  return sql`
    case jsonb_typeof(${value}) when 'number' then ${value} = ${json(wanted[0])}
      when 'string' then num(${value}) = ${wanted[0]}::numeric when 'array' then ${inList(value)} end`
}

function isText({ text, value }: Field, wanted: string[]): Sql {
  const inColumn = text && wanted.every(isKey)
  if (wanted.length === 1) return inColumn ? sql`${text} = ${wanted[0]}::text` : sql`${value} @> ${json(wanted[0])}`
  if (inColumn) return sql`${text} = any(${wanted}::text[])`
  // PostgreSQL finds a text among thousands quickly by `= any`
  const isWanted = (one: Sql) => sql`${one} #>> '{}' = any(${wanted}::text[])`
  const isIn = (one: Sql) => sql`jsonb_typeof(${one}) = 'string' and ${isWanted(one)}`
  return sql`
    case jsonb_typeof(${value}) when 'string' then ${isWanted(value)}
      when 'array' then ${wanted.length > FEW ? someElement(value, isIn) : sql`${value} ?| ${wanted}::text[]`} end`
}

function isExactly({ whole, value, some }: Field, wanted: unknown): Sql {
  // a program that leaves a value out by mistake must not find, or delete, all records
  if (wanted === undefined) throw new Refusal('查询条件没有值', 400)
  if (wanted === null) return sql`(${whole} is null or ${value} @> 'null')`
  if (typeof wanted !== 'object') return sql`${value} @> ${json(wanted)}`
  const isSame = (value: Sql) => sql`${value} = ${json(wanted)}`
  return sql`(${isSame(whole)} or ${some(isSame, (list) => sql`holds_value(${list}, ${json(wanted)})`)})`
}

/** A text that reads as a number counts as one; any other text is in no range. */
function range(comparison: Sql) {
  return ({ number, some }: Field, wanted: unknown) => {
    const bound = sql`num(${json(wanted)})`
    if (number) return sql`${number} ${comparison} ${bound}`
    return some(
      (value) => sql`num(${value}) ${comparison} ${bound}`,
      (list) => sql`holds_range(${list}, ${comparison.text.join()}, ${bound})`,
    )
  }
}

/** The text to look for. The app escapes it for a regular expression, but the server searches it literally. */
function searchedText(wanted: unknown): string {
  if (typeof wanted !== 'string' && typeof wanted !== 'number') throw new Refusal('$regex 需要文字', 400)
  const text = String(wanted).replace(/\\([\^$()*+?.\\|[\]{}])/g, '$1')
  if (text.length > LONGEST_SEARCH) throw new Refusal('搜索内容过长', 400)
  return text
}

/** A search may have this many letters. At worst, the database compares each with every letter of a stored text. */
const LONGEST_SEARCH = 200

/** Finds records that may contain the text, by an index of text pieces. All records with long texts are among them. */
function mayContain(pieces: Sql, condition: unknown): Sql {
  const text = isObject(condition) && '$regex' in condition ? searchedText(condition.$regex) : ''
  if (text === '') return sql`true`
  const searchedPieces = sql`pieces(to_jsonb(${text}::text), ${Math.min([...text].length, 3)}::int)`
  return sql`(${pieces} @> ${searchedPieces} or ${pieces} @> '{long text}')`
}

function contains({ value, some }: Field, wanted: unknown): Sql {
  const text = searchedText(wanted)
  if (text === '') return sql`true`
  const has = (value: Sql) => sql`strpos(lower(${value} #>> '{}'), lower(${text}::text)) > 0`
  const found = some(
    (value) => sql`(jsonb_typeof(${value}) in ('string', 'number') and ${has(value)})`,
    (list) => sql`holds_text(${list}, lower(${text}::text))`,
  )
  // `has` is a quick first test, but can't find these characters in lists, where JSON escapes them
  return /["\\\p{Cc}]/u.test(text) ? found : sql`(${has(value)} and ${found})`
}
