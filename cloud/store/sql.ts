import { Refusal, type Sql } from './types.ts'

/** Marks SQL that this server has written. No JSON can have a symbol: so no value of a request is taken for SQL. */
const PIECE = Symbol.for('store.sql')

const piece = (text: readonly string[], values: readonly unknown[] = []): Sql =>
  ({ [PIECE]: true, text, values }) as Sql

export const sql = (text: TemplateStringsArray, ...values: unknown[]): Sql => piece(text, values)

/** The name of a table, column or index. */
export const name = (text: string): Sql => piece([`"${text.replaceAll('"', '""')}"`])

/** A text in the SQL itself, since definitions of indexes take no bound values. Never used for texts of a request. */
export const literal = (text: string): Sql => piece([`'${text.replaceAll("'", "''")}'`])

export function joined(pieces: readonly Sql[], between: ', ' | ' and ' | ' or '): Sql {
  return pieces.length ? piece(['', ...pieces.slice(1).map(() => between), ''], pieces) : sql``
}

/** Joins the pieces by halves: hundreds of operators in a row would be nested too deep for the embedded database. */
export function combined(pieces: readonly Sql[], operator: '||' | '+'): Sql {
  if (pieces.length < 2) return pieces[0] ?? sql``
  const half = Math.ceil(pieces.length / 2)
  const [left, right] = [pieces.slice(0, half), pieces.slice(half)].map((part) => combined(part, operator))
  return piece(['(', ` ${operator} `, ')'], [left, right])
}

export const all = (conditions: readonly Sql[]) => (conditions.length ? joined(conditions, ' and ') : sql`true`)
export const any = (conditions: readonly Sql[]) =>
  conditions.length ? sql`(${joined(conditions, ' or ')})` : sql`false`

export const json = (value: unknown): Sql => sql`${toJson(value)}::jsonb`

/** JSON for the database, which refuses NUL characters and halves of surrogate pairs. */
function toJson(value: unknown): string {
  const text = JSON.stringify(value ?? null)
  return /\\u(0000|d[89a-f])/i.test(text) ? JSON.stringify(cleaned(JSON.parse(text))) : text
}

export const cleanText = (text: string) => Buffer.from(text.replaceAll('\0', '')).toString()

function cleaned(value: unknown): unknown {
  if (typeof value === 'string') return cleanText(value)
  if (Array.isArray(value)) return value.map(cleaned)
  if (value === null || typeof value !== 'object') return value
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [cleanText(key), cleaned(one)]))
}

const MOST_VALUES = 5_000

/** The statement as a database driver takes it: a text with $1, $2 ..., and the values as texts. */
export function flat(statement: Sql): { text: string; values: (string | null)[] } {
  const values: (string | null)[] = []
  const bind = (value: unknown) => {
    // Only a request with endless conditions has so many values. A list counts as one value, however long it is.
    if (values.length >= MOST_VALUES) throw new Refusal('查询条件过多', 400)
    return `$${values.push(asText(value))}`
  }
  const write = (part: Sql): string =>
    part.text.reduce((before, text, i) => {
      const value = part.values[i - 1]
      return before + (isPiece(value) ? write(value) : bind(value)) + text
    })
  return { text: write(statement), values }
}

const isPiece = (value: unknown): value is Sql => typeof value === 'object' && value !== null && PIECE in value

function asText(value: unknown): string | null {
  if (value === null || value === undefined) return null
  if (Array.isArray(value)) return `{${value.map((one) => `"${cleanText(String(one)).replace(/["\\]/g, '\\$&')}"`)}}`
  return cleanText(String(value))
}
