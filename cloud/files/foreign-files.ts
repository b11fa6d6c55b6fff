/** Records name stored files and the app's own pictures: others look at them without having asked where they lie. */
import { isOurs } from '#model/files.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'

const KINDS = ['image', 'file']
/** Every record may have them, whatever its form shows. */
const ALWAYS = ['images', 'files']

/** What is written, without pictures and files that lie elsewhere; `also` is an address that a setting has chosen. */
export function withoutForeignFiles(content: Doc, columns: Column[], also?: string): Doc {
  const fields = new Set([...ALWAYS, ...columns.filter(({ type }) => KINDS.includes(type)).map(({ id }) => id)])
  const isOwn = (one: unknown): boolean => {
    if (typeof one === 'string') return one === also || isOurs(one)
    // a list that holds one address reads as this address
    return Array.isArray(one) ? one.every(isOwn) : !isObject(one) || isOwn(one.path)
  }
  const own = (value: unknown) => (Array.isArray(value) ? value.filter(isOwn) : isOwn(value) ? value : '')
  const added = (value: unknown) => ({ $each: own(isObject(value) && '$each' in value ? value.$each : [value]) })
  const changed = (some: Doc, change: (value: unknown) => unknown): Doc =>
    Object.fromEntries(Object.entries(some).map(([field, one]) => [field, fields.has(field) ? change(one) : one]))
  return { ...changed(content, own), ...(isObject(content.$push) && { $push: changed(content.$push, added) }) }
}

const isObject = (value: unknown): value is Doc => typeof value === 'object' && value !== null && !Array.isArray(value)
