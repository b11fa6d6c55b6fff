/** A question for the data function in the query of an address, where objects are written as people write them. */
import { readJson } from './json.ts'
import { Refusal } from './store/index.ts'

const READS = ['ChaXun', 'ChaXunCount', 'ChaXunSum', 'ChaXunFL', 'ChaXunFLSUM', 'Max']

/**
 * A text, or a name that stands before a colon without quotes. Each is tried where it begins, and not again at every
 * letter: anybody may send an address that is nothing but one long name, or a text without an end.
 */
const TEXT_OR_NAME = /"(?:[^"\\]|\\[^])*(?:"|\\?$)|(?<![\w$.])([A-Za-z_$][\w$.]*)(?=\s*:)/g

export function requestInUrl(query: Record<string, unknown>): Record<string, unknown> {
  // whoever follows a link must not change anything by it
  if (!READS.includes(String(query.M_action ?? 'ChaXun'))) throw new Refusal('只能查询', 400)
  return {
    M_action: 'ChaXun',
    ...Object.fromEntries(Object.entries(query).map(([key, value]) => [key, parsed(value)])),
  }
}

function parsed(value: unknown) {
  const text = String(value)
  return /^\s*[{[]/.test(text)
    ? readJson(text.replace(TEXT_OR_NAME, (whole, name) => (name ? `"${name}"` : whole)))
    : text
}
