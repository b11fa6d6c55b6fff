/** Reads the JSON of a request. Its size is checked before: parsing a huge one would keep all other users waiting. */
import { Refusal } from './store/index.ts'

export function readJson(json: string): unknown {
  checkSize(json)
  const value = parse(json)
  // a sender can also write a forbidden name with escapes, such as \u0074oString
  if (FORBIDDEN.some((name) => json.includes(name)) || json.includes('\\u00')) refuseForbiddenNames(value)
  return value
}

function parse(json: string): unknown {
  try {
    // some programs put a byte order mark in front
    return JSON.parse(json.replace(/^\uFEFF/, ''))
  } catch {
    throw new Refusal('请求有误', 400)
  }
}

/** Levels of lists and records; some programs can't read JSON that is nested deeper. */
const DEEPEST = 100
/** The most values in one request: enough for twenty thousand records with forty fields each. */
const MOST_VALUES = 1_000_000
/** Fields of one record. A million fields take ten times as long in one record as in many. */
const MOST_FIELDS = 5_000

function checkSize(json: string) {
  /** The number of fields of each record that has not ended yet. For lists it stays -Infinity, below `MOST_FIELDS`. */
  const fieldCounts = [-Infinity]
  let count = 0
  const countValue = () => {
    if (++count > MOST_VALUES) throw new Refusal('内容过长', 413)
  }
  for (let at = 0; at < json.length; at++)
    switch (json[at]) {
      case '"':
        while (++at < json.length && json[at] !== '"') if (json[at] === '\\') at++
        break
      case '[':
      case '{':
        if (fieldCounts.push(json[at] === '{' ? 1 : -Infinity) > DEEPEST + 1) throw new Refusal('内容嵌套过深', 400)
        countValue()
        break
      case ']':
      case '}':
        fieldCounts.pop()
        if (!fieldCounts.length) throw new Refusal('请求有误', 400)
        break
      case ',':
        countValue()
        if (++fieldCounts[fieldCounts.length - 1]! > MOST_FIELDS) throw new Refusal('内容过长', 413)
    }
}

/** JavaScript itself uses these names: a record with such a field breaks the code that copies it, also on phones. */
const FORBIDDEN = ['toString', '__proto__', 'constructor']

function refuseForbiddenNames(value: unknown) {
  if (typeof value !== 'object' || value === null) return
  if (FORBIDDEN.some((name) => Object.hasOwn(value, name))) throw new Refusal('请求有误', 400)
  for (const one of Object.values(value)) refuseForbiddenNames(one)
}
