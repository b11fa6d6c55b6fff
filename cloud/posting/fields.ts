/** Which fields of a voucher and its lines the server takes from the form. Other records share some of the rules. */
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

/** Only the server writes these fields. `oldQuantity` and `oldAccount` say how much a stock or balance has moved. */
export const BY_POSTING = ['used', 'rest', 'oldQuantity', 'oldAccount', 'balanceAccount']

/** These fields are not stored as sent: the server sets them, or they only tell it something about the form. */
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

/** Returns '' for objects, which a request may send in place of a text. */
export const textOf = (value: unknown) => (typeof value === 'object' ? '' : String(value ?? ''))

export const isAmount = ({ type }: Column) => type === 'number' || type === 'digit'

const mostIn = (column: Column) => (isAmount(column) ? LONGEST_NUMERAL : LONGEST_TEXT)

/** Long texts take time: colleagues' phones load each text, and the server searches it. */
export function refuseLongTexts(fields: Doc, columns: Column[]) {
  const long = columns.find(
    (column) => typeof fields[column.id] === 'string' && fields[column.id].length > mostIn(column),
  )
  if (long) throw new Refusal(`${long.title}内容过长`, 413)
}

export function fieldsOf(sent: Doc, columns: Column[]): Doc {
  // the database would read a field that begins with $ as an operator
  const fields = Object.fromEntries(
    Object.entries(sent).filter(([field]) => !SET_BY_SERVER.has(field) && !field.startsWith('$')),
  )
  for (const { id } of columns.filter(isAmount)) if (id in fields && !isNumeric(fields[id])) fields[id] = ''
  refuseLongTexts(fields, columns)
  return withoutForeignFiles(fields, columns)
}

/** A field that the form has not sent gets its default; one that the user has emptied stays empty. */
export function newFields(sent: Doc, columns: Column[], { uid, gid, address }: Clerk): Doc {
  const fields = fieldsOf(sent, columns)
  for (const { id, defaultVal } of columns) fields[id] ??= defaultVal ?? ''
  const register_date = madeAt(fields.register_date)
  return { ...fields, register_date, up_time: fields.up_time || now(), uid, gid, register_ip: address }
}

/** When the record was made: pay goes by this date. The phone's clock counts, unless it is off by a day. */
export const madeAt = (sent: unknown): unknown => (Math.abs(toNumber(sent) - now()) > DAY ? now() : sent)
