/** Help texts by kind of page, written by everybody together and moderated by the administrator. */
import type { Doc } from '#model/request.ts'

interface Line {
  text: string
  /** Everybody sees the line, not only the administrator. */
  show: boolean
  /** Only the administrator may change the line. */
  disabled: boolean
}

const linesOf = (value: unknown): Line[] =>
  (Array.isArray(value) ? value : [])
    .filter((line) => typeof line?.text === 'string')
    .map(({ text, show, disabled }) => ({ text, show: show !== false, disabled: disabled === true }))

/** The kinds of page that are not sent stay as they are. */
export function mergeHelp(stored: Doc | undefined, sent: Doc | undefined, byAdministrator: boolean): Doc {
  const kinds = Object.entries(sent && typeof sent === 'object' ? sent : {}).filter(([, lines]) => Array.isArray(lines))
  const merged = kinds.map(([kind, lines]) => {
    const before = linesOf(stored && Object.hasOwn(stored, kind) ? stored[kind] : [])
    return [kind, byAdministrator ? linesOf(lines) : mergeLines(before, linesOf(lines))]
  })
  return { ...stored, ...Object.fromEntries(merged) }
}

/**
 * A line has no id: it is the one with the same text, else, changed, the one in the same place. Locked lines come back
 * to their place whatever was sent, and nobody sets a flag here.
 */
function mergeLines(before: Line[], sent: Line[]): Line[] {
  const free = before.map((line) => !line.disabled)
  const take = (at: number) => {
    if (!free[at]) return
    free[at] = false
    return before[at]
  }
  const known = sent.map((line) => take(before.findIndex((one, at) => free[at] && one.text === line.text)))
  const isLocked = (line: Line) => before.some((one) => one.disabled && one.text === line.text)
  const merged = sent.flatMap((line, at) => {
    if (isLocked(line) && !known[at]) return []
    return [{ text: line.text, show: (known[at] ?? take(at))?.show ?? true, disabled: false }]
  })
  before.forEach((line, at) => line.disabled && merged.splice(Math.min(at, merged.length), 0, line))
  return merged
}
