/** What of a sent record or line is stored, and what only the server writes. */
import { SEEN_ADVANCES } from '#model/advances.ts'
import { isNumeric, LONGEST_NUMERAL, toNumber } from '#model/amount.ts'
import { LONGEST_TEXT } from '#model/chat.ts'
import { DAY, now } from '#model/clock.ts'
import { GENERATED_KEY } from '#model/numbers.ts'
import { SAVE_KEY, SAVED_AT, SEEN_KEY, SEEN_REST } from '#model/posting.ts'
import { CORRECTS_KEY, RECORD_KEY, type Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { CALLED_KEY, LINE_KEY, REMOVED_KEY, SOLD_KEY } from '#model/voucher.ts'
import { withoutForeignFiles } from '#cloud/files/foreign-files.ts'
import { Refusal } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'

/** What only posting writes, whatever else is sent. */
export const BY_POSTING = ['used', 'rest', 'oldQuantity', 'oldAccount', 'balanceAccount']

/** What no form decides, of any record. */
export const SET_BY_SERVER = new Set([
  '_id',
  'uid',
  'gid',
  'sid',
  'register_ip',
  SAVE_KEY,
  SAVED_AT,
  SEEN_KEY,
  SEEN_REST,
  SEEN_ADVANCES,
  REMOVED_KEY,
  LINE_KEY,
  RECORD_KEY,
  CORRECTS_KEY,
  GENERATED_KEY,
  ...BY_POSTING,
  'existCount',
  CALLED_KEY,
  SOLD_KEY,
])

export const isAmount = ({ type }: Column) => type === 'number' || type === 'digit'

const mostIn = (column: Column) => (isAmount(column) ? LONGEST_NUMERAL : LONGEST_TEXT)

/** Colleagues load what stands in a column, and both their phones and the server go through it. */
export function refuseLongTexts(fields: Doc, columns: Column[]) {
  const long = columns.find(
    (column) => typeof fields[column.id] === 'string' && fields[column.id].length > mostIn(column),
  )
  if (long) throw new Refusal(`${long.title}内容过长`, 413)
}

export function fieldsOf(sent: Doc, columns: Column[]): Doc {
  // what begins so would be an operator
  const fields = Object.fromEntries(
    Object.entries(sent).filter(([field]) => !SET_BY_SERVER.has(field) && !field.startsWith('$')),
  )
  for (const { id } of columns.filter(isAmount)) if (id in fields && !isNumeric(fields[id])) fields[id] = ''
  refuseLongTexts(fields, columns)
  return withoutForeignFiles(fields, columns)
}

/** A new record's fields: what its form does not know gets its default; what is sent empty stays empty. */
export function newFields(sent: Doc, columns: Column[], { uid, gid, address }: Clerk): Doc {
  const fields = fieldsOf(sent, columns)
  for (const { id, defaultVal } of columns) fields[id] ??= defaultVal ?? ''
  const register_date = madeAt(fields.register_date)
  return { ...fields, register_date, up_time: fields.up_time || now(), uid, gid, register_ip: address }
}

/** When a new record was made, as its form says: but a phone may have any date, and books are closed by months. */
export const madeAt = (sent: unknown): unknown => (Math.abs(toNumber(sent) - now()) > DAY ? now() : sent)
