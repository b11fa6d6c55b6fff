/** Removes addresses of files on other servers from a record: those servers would learn who looks at it, and when. */
import { isOwnAddress } from '#model/files.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'

const KINDS = ['image', 'file']
/** Fields that every record may have, also where its table describes no column for them. */
const ALWAYS = ['images', 'files']

export function withoutForeignFiles(content: Doc, columns: Column[], defaultAvatar?: string): Doc {
  const fields = new Set([...ALWAYS, ...columns.filter(({ type }) => KINDS.includes(type)).map(({ id }) => id)])
  const isOwn = (one: unknown): boolean => {
    if (typeof one === 'string') return one === defaultAvatar || isOwnAddress(one)
    // a browser loads a picture also if its address stands in a list, as in `['https://…']`
    return Array.isArray(one) ? one.every(isOwn) : !isObject(one) || isOwn(one.path)
  }
  const ownOnly = (value: unknown) => (Array.isArray(value) ? value.filter(isOwn) : isOwn(value) ? value : '')
  const ownPushed = (value: unknown) => ({
    $each: ownOnly(isObject(value) && '$each' in value ? value.$each : [value]),
  })
  const inFileFields = (some: Doc, change: (value: unknown) => unknown): Doc =>
    Object.fromEntries(Object.entries(some).map(([field, one]) => [field, fields.has(field) ? change(one) : one]))
  return {
    ...inFileFields(content, ownOnly),
    ...(isObject(content.$push) && { $push: inFileFields(content.$push, ownPushed) }),
  }
}

const isObject = (value: unknown): value is Doc => typeof value === 'object' && value !== null && !Array.isArray(value)
