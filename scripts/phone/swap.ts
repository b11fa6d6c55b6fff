/** Changes a part of a template. Fails when a newer template no longer has it: a developer must then look for it. */
export function swap(text: string, part: string, by: string): string {
  if (!text.includes(part)) throw new Error(`The template of the projects no longer has: ${part}`)
  return text.replaceAll(part, () => by)
}

/** Makes several changes; each names the part, and what takes its place. */
export const swapAll = (text: string, changes: string[][]): string =>
  changes.reduce((changed, [part, by]) => swap(changed, part!, by!), text)
