import { isReactive, isRef, toRaw, unref } from 'vue'

/** Copies nested objects and lists. Anything else in them, such as a file, stays the same. */
export function deepCopy<T>(value: T): T {
  const raw: any = isRef(value) ? unref(value) : isReactive(value) ? toRaw(value as any) : value
  if (Array.isArray(raw)) return raw.map((one) => deepCopy(one)) as T
  if (raw === null || typeof raw !== 'object' || ![Object.prototype, null].includes(Object.getPrototypeOf(raw)))
    return raw
  const copy: Record<string, unknown> = {}
  for (const key of Object.keys(raw)) copy[key] = deepCopy(raw[key])
  return copy as T
}
