/** A change to a file of the projects' templates. A newer template may be written otherwise: then it must be looked at. */
export function swap(text: string, part: string, by: string): string {
  if (!text.includes(part)) throw new Error(`The template of the projects no longer has: ${part}`)
  return text.replaceAll(part, () => by)
}

/** One change after the other: each names the part, and what takes its place. */
export const swapAll = (text: string, changes: string[][]): string =>
  changes.reduce((changed, [part, by]) => swap(changed, part!, by!), text)
