/** The numbers of records. A new form asks the server for the next free one, which may still change on saving. */
import { generators } from './check/generators.ts'
import type { Doc } from './request.ts'
import type { Column } from './table.ts'

/** Sent with a new record: the fields whose numbers the user has not typed. The server renews those that are taken. */
export const GENERATED_KEY = 'form_numbers'

export type NumberGenerator = keyof typeof generators

const isGenerator = (name: string): name is NumberGenerator => Object.hasOwn(generators, name)

export const numberingOf = ({ funs = [] }: Column) =>
  funs.flatMap(({ name, param }) => (isGenerator(name) ? [{ name, param }] : []))[0]

/** The number for a new record. `isMade` is false while the record lacks a value that its number needs. */
export interface NextNumber {
  number?: string
  isMade: boolean
}

/** A column that ignores zeros holds 0101 as the number 101. */
export const asStored = ({ ignoresZeros }: Pick<Column, 'ignoresZeros'>, value: unknown) =>
  ignoresZeros && /^\d+$/.test(String(value)) ? Number(value) : value

export const repeatMessage = ({ title }: Pick<Column, 'title'>, value: unknown) => `${title} ${value} 已存在，不能重复`

/** Punches refer to staff by job numbers, which some machines write without the zeros in front. */
export function jobNumberOf({ jobNum }: Doc) {
  const number = String(jobNum ?? '').trim()
  return /^\d+$/.test(number) ? number.replace(/^0+(?=\d)/, '') : number
}
