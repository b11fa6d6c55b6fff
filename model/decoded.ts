/** A part of an address as a text. A lone "%" is no error: a user may have typed it. */
export function decoded(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    return part
  }
}
