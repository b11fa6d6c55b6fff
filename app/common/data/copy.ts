import { isReactive, isRef, toRaw, unref } from 'vue'

/** A copy that shares nothing with its source: plain objects and lists anew, everything else as it is. */
export function deepCopy<T>(value: T): T {
  const raw: any = isRef(value) ? unref(value) : isReactive(value) ? toRaw(value as any) : value
  if (Array.isArray(raw)) return raw.map((one) => deepCopy(one)) as T
  if (raw === null || typeof raw !== 'object' || ![Object.prototype, null].includes(Object.getPrototypeOf(raw)))
    return raw
  const copy: Record<string, unknown> = {}
  for (const key of Object.keys(raw)) copy[key] = deepCopy(raw[key])
  return copy as T
}
