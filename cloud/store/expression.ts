/*
 * Turns the source of a computed value, as a request sends it, into an object that can compute it
 * from a record in JavaScript or write it as SQL. `expression` reads the source recursively, picks
 * a constant, field, list, object or operator, and refuses unknown operators and bad arguments
 * while it builds, before anything is computed. A missing value is undefined in JavaScript and
 * null in SQL. A change to one way needs the same change to the other, down to which texts read as
 * numbers.
 */
import type { Doc } from '#model/request.ts'
import type { Source } from './collections.ts'
import { valueInSql, partsOf, valueAt } from './path.ts'
import { combined, joined, json, sql } from './sql.ts'
import { Refusal, type Sql } from './types.ts'

/** A value that a request asks to compute: for single records in JavaScript, for groups in SQL. Both must agree. */
export interface Expression {
  valueIn(doc: Doc): unknown
  inSql(shows: Source['shows']): Sql
  /** A quicker way for the database to get the value as a number, if there is one. */
  numberInSql?(shows: Source['shows']): Sql
}

export const numberOf = (value: Expression, shows: Source['shows']): Sql =>
  value.numberInSql?.(shows) ?? sql`num(${value.inSql(shows)})`

/**
 * Texts that begin with `$` are fields; others, such as 加工款, stand for themselves. The outermost
 * source has depth 0, so depth 8 still passes and the next level is refused, which bounds the
 * recursion.
 */
export function expression(source: unknown, depth = 0): Expression {
  if (depth > 8) throw new Refusal('计算式嵌套过深', 400)
  const inner = (one: unknown) => expression(one, depth + 1)
  if (typeof source === 'string' && source.startsWith('$')) return fieldAt(source.slice(1))
  if (Array.isArray(source)) return listOf(source.map(inner))
  if (source === null || typeof source !== 'object') return constant(source)
  // The first key decides between an operator and a plain object. An empty object has no key, gets
  // the name '' and so becomes an object without fields.
  const [name, argument] = Object.entries(source)[0] ?? ['']
  if (!name.startsWith('$')) return objectOf(Object.entries(source).map(([key, one]) => [key, inner(one)]))
  const operator = operators.get(name)
  if (!operator || Object.keys(source).length > 1) throw new Refusal(`未知的计算 ${name.slice(0, 60)}`, 400)
  return operator(argument, inner)
}

const constant = (value: unknown): Expression => ({
  valueIn: () => value,
  inSql: () => json(value),
  numberInSql: typeof value === 'number' ? () => sql`${value}::numeric` : undefined,
})

function fieldAt(text: string): Expression {
  const path = partsOf(text)
  // This time can be read from a numeric column of its own, without a detour through jsonb. If the
  // field is hidden, the number must be null as well, or a computed date would reveal it.
  const isTime = text === 'register_date'
  return {
    valueIn: (doc) => valueAt(doc, path),
    inSql: (shows) => valueInSql(path, shows),
    numberInSql: isTime ? (shows) => (shows && !shows(text) ? sql`null::numeric` : sql`register_date`) : undefined,
  }
}

const listOf = (items: Expression[]): Expression => ({
  // A list keeps its length: an item without a value becomes null, just as `to_jsonb` writes a
  // null element of an SQL array.
  valueIn: (doc) => items.map((one) => one.valueIn(doc) ?? null),
  inSql: (shows) =>
    sql`to_jsonb(array[${joined(
      items.map((one) => one.inSql(shows)),
      ', ',
    )}]::jsonb[])`,
})

const objectOf = (fields: [string, Expression][]): Expression => ({
  valueIn: (doc) =>
    Object.fromEntries(fields.map(([key, one]) => [key, one.valueIn(doc)]).filter(([, value]) => value !== undefined)),
  inSql: (shows) => {
    const pairs = fields.map(([key, one]) => sql`(${key}::text, ${one.inSql(shows)})`)
    if (!pairs.length) return sql`'{}'::jsonb`
    // Fields without a value are dropped, as in `valueIn`, but a JSON null is a value and stays.
    // If no pair is left, the aggregate is null, and `coalesce` makes it an empty object.
    return sql`(select coalesce(jsonb_object_agg(k, v), '{}') from (values ${joined(pairs, ', ')}) as pair(k, v) where v is not null)`
  },
})

type Operator = (argument: unknown, inner: (source: unknown) => Expression) => Expression

const operators = new Map<string, Operator>([
  [
    '$ifNull',
    (argument, inner) => {
      const choices = [argument].flat().map(inner)
      if (!choices.length) throw new Refusal('$ifNull 需要一个列表', 400)
      return {
        valueIn: (doc) => choices.map((one) => one.valueIn(doc)).find((value) => value !== undefined && value !== null),
        inSql(shows) {
          // To `coalesce`, a JSON null is a value, so it becomes SQL null first and the next
          // choice gets its turn. An empty text is kept: it wins over a later '0.2'.
          const values = choices.map((one) => sql`nullif(${one.inSql(shows)}, 'null')`)
          return sql`coalesce(${joined(values, ', ')})`
        },
      }
    },
  ],
  [
    '$arrayElemAt',
    (argument, inner) => {
      const [source, index] = Array.isArray(argument) ? argument : []
      if (!Number.isInteger(index) || Math.abs(index) > 1e6) throw new Refusal('$arrayElemAt 需要列表和序号', 400)
      const list = inner(source)
      return {
        valueIn(doc) {
          const value = list.valueIn(doc)
          // A negative index counts from the end, here as with `->` in SQL: -1 gives 'x' from
          // [1.1, '2.2', 'x']. An index outside the list gives no value.
          return Array.isArray(value) ? value.at(index) : undefined
        },
        inSql: (shows) => sql`
          (select case jsonb_typeof(v) when 'array' then v -> ${index}::int end from (select ${list.inSql(shows)}) as list(v))`,
      }
    },
  ],
  [
    '$sum',
    (argument, inner) => {
      // A list of terms becomes a list expression, so one path and several terms are summed alike.
      // Whatever is no number counts as 0: 1.1, '2.2' and 'x' make 3.3.
      const source = inner(argument)
      return {
        valueIn: (doc) =>
          [source.valueIn(doc)]
            .flat()
            .map(readNumber)
            .reduce<number>((total, one) => plus(total, one ?? 0), 0),
        inSql: (shows) => sql`
          (select to_jsonb(coalesce(sum(num(element)), 0)) from (select ${source.inSql(shows)}) as list(v),
            jsonb_array_elements(case jsonb_typeof(v) when 'array' then v else jsonb_build_array(v) end) as element)`,
      }
    },
  ],
  [
    '$add',
    (argument, inner) => {
      // An ISO date must become milliseconds before `inner` sees it. As a plain text it would not
      // read as a number, and the whole sum would have no value.
      const terms = [argument].flat().map((one) => inner(typeof one === 'string' ? (timeFromIso(one) ?? one) : one))
      if (!terms.length) throw new Refusal('$add 需要加数', 400)
      const sum = (shows: Source['shows']) =>
        combined(
          terms.map((one) => numberOf(one, shows)),
          '+',
        )
      return {
        // Unlike in `$sum`, one term that is no number leaves the result without a value, as `+`
        // does with null in SQL.
        valueIn: (doc) =>
          terms
            .map((one) => readNumber(one.valueIn(doc)))
            .reduce((total, one) => (total === undefined || one === undefined ? undefined : plus(total, one)), 0),
        inSql: (shows) => sql`to_jsonb(${sum(shows)})`,
        numberInSql: sum,
      }
    },
  ],
  [
    '$dateToString',
    (argument, inner) => {
      const { format = '%Y-%m-%d', date } = (argument ?? {}) as { format?: unknown; date?: unknown }
      const time = inner(typeof date === 'string' ? (timeFromIso(date) ?? date) : date)
      const pieces = String(format).match(/%.|[^%]+/gs) ?? []
      const unknown = pieces.find((one) => one.startsWith('%') && !dateParts.has(one))
      if (unknown) throw new Refusal(`未知的日期格式 ${unknown}`, 400)
      // Literal text is quoted, since `to_char` would take letters such as MM or D for parts of
      // the date. Quotes and backslashes inside it are escaped, so `年"` becomes `"年\""`.
      const pattern = pieces.map((one) => dateParts.get(one)?.pattern ?? `"${one.replace(/["\\]/g, '\\$&')}"`).join('')
      return {
        valueIn(doc) {
          const value = readNumber(time.valueIn(doc))
          // Outside these years `toISOString` writes a longer year, which would shift the
          // positions that `cut` relies on, or throws if the date is out of range.
          if (value === undefined || value < FIRST_DAY || value > LAST_DAY) return undefined
          const text = new Date(value).toISOString()
          return pieces.map((one) => dateParts.get(one)?.cut(text) ?? one).join('')
        },
        inSql(shows) {
          // The SQL below drops fractions of a millisecond with `trunc`, as `Date` does, and names
          // UTC so that the time zone of the session has no influence.
          const ms = numberOf(time, shows)
          return sql`
            case when ${ms} between ${FIRST_DAY}::numeric and ${LAST_DAY}::numeric
              then to_jsonb(to_char(to_timestamp(trunc(${ms}) / 1000) at time zone 'UTC', ${pattern}::text)) end`
        },
      }
    },
  ],
])

/** The years 1 to 9999, which both JavaScript and PostgreSQL can write. */
const FIRST_DAY = Date.parse('0001-01-01T00:00:00Z')
const LAST_DAY = Date.parse('9999-12-31T23:59:59Z')

/**
 * Each `cut` takes fixed positions of a text like 2025-01-01T00:30:00.000Z, and `pattern` must
 * make `to_char` write the same digits.
 */
const dateParts = new Map(
  Object.entries({
    '%Y': { cut: (iso: string) => iso.slice(0, 4), pattern: 'YYYY' },
    '%m': { cut: (iso: string) => iso.slice(5, 7), pattern: 'MM' },
    '%d': { cut: (iso: string) => iso.slice(8, 10), pattern: 'DD' },
    '%H': { cut: (iso: string) => iso.slice(11, 13), pattern: 'HH24' },
    '%M': { cut: (iso: string) => iso.slice(14, 16), pattern: 'MI' },
    '%S': { cut: (iso: string) => iso.slice(17, 19), pattern: 'SS' },
    '%L': { cut: (iso: string) => iso.slice(20, 23), pattern: 'MS' },
    '%%': { cut: () => '%', pattern: '%' },
  }),
)

/** A date constant arrives as ISO text. */
const timeFromIso = (text: string) => (/^\d{4}-\d\d-\d\d(T|$)/.test(text) ? Date.parse(text) || 0 : undefined)

/** The number in a stored value, read as the database's `num` reads it. */
function readNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return value
  const reads =
    typeof value === 'string' &&
    value.length <= 50 &&
    /^[ \t\r\n]*[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d{1,2})?[ \t\r\n]*$/i.test(value)
  // `Number` alone would read '' as 0 and '0x10' as 16; the test above leaves both without a
  // number.
  return reads ? Number(value) : undefined
}

/** A sum without the rounding errors of binary fractions: 0.1 and 0.2 are 0.3. Whole numbers have none. */
const plus = (a: number, b: number) => (Number.isInteger(a + b) ? a + b : Number((a + b).toPrecision(15)))
