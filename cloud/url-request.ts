/** Reads a request to the data function from a URL. There people can write {name:"x"} instead of {"name":"x"}. */
import { readJson } from './json.ts'
import { Refusal } from './store/index.ts'

const READS = ['ChaXun', 'ChaXunCount', 'ChaXunSum', 'ChaXunFL', 'ChaXunFLSUM', 'Max']

/** Quoted texts, and unquoted names before a colon. The lookbehind keeps an endless name from taking minutes. */
const TEXT_OR_NAME = /"(?:[^"\\]|\\[^])*(?:"|\\?$)|(?<![\w$.])([A-Za-z_$][\w$.]*)(?=\s*:)/g

export function requestInUrl(query: Record<string, unknown>): Record<string, unknown> {
  // a user who only follows a link must not change anything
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
