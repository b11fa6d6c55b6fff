/** Replaces a part of a template. It fails if a newer template lacks the part: the change must then be adapted. */
export function swap(text: string, part: string, by: string): string {
  if (!text.includes(part)) throw new Error(`The template of the Android or iOS project no longer has: ${part}`)
  return text.replaceAll(part, () => by)
}

export const swapAll = (text: string, changes: string[][]): string =>
  changes.reduce((changed, [part, by]) => swap(changed, part!, by!), text)
