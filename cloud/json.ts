/** What somebody sends is weighed before it is read: to read it takes longer, and everybody else waits meanwhile. */
import { Refusal } from './store/index.ts'

export function readJson(json: string): unknown {
  weigh(json)
  const said = parsed(json)
  if (UNWRITABLE.some((name) => json.includes(name)) || json.includes('\\u00')) refuseUnwritable(said)
  return said
}

function parsed(json: string): unknown {
  try {
    // some programs send a sign in front that says how their text is written
    return JSON.parse(json.replace(/^\uFEFF/, ''))
  } catch {
    throw new Refusal('请求有误', 400)
  }
}

/** What is stored deeper could not be read again by every program on its way. */
const DEEPEST = 100
/** Records, lists and what stands in them: twenty thousand records with all their fields have fewer. */
const MOST = 1_000_000
/** Fields of one record: to read and copy them takes ten times as long as those of many. */
const MOST_FIELDS = 5_000

function weigh(json: string) {
  /** How many fields the open records have so far; lists have none, however long they are. */
  const open: number[] = []
  let count = 0
  for (let at = 0; at < json.length; at++)
    switch (json[at]) {
      case '"':
        while (++at < json.length && json[at] !== '"') if (json[at] === '\\') at++
        break
      case '[':
      case '{':
        if (open.push(json[at] === '{' ? 1 : -Infinity) > DEEPEST) throw new Refusal('内容嵌套过深', 400)
        count++
        break
      case ']':
      case '}':
        open.pop()
        break
      case ',':
        count++
        if (++open[open.length - 1]! > MOST_FIELDS) throw new Refusal('内容过长', 413)
    }
  if (count > MOST) throw new Refusal('内容过长', 413)
}

/** A record with a field of such a name breaks whatever would copy it or write it out, here and on colleagues' phones. */
const UNWRITABLE = ['toString', '__proto__', 'constructor']

function refuseUnwritable(said: unknown) {
  if (typeof said !== 'object' || said === null) return
  if (UNWRITABLE.some((name) => Object.hasOwn(said, name))) throw new Refusal('请求有误', 400)
  for (const one of Object.values(said)) refuseUnwritable(one)
}
