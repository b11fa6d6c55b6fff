/** Picture and colour for a user's sex or level, a place in both lists. Any other value gets the last ones. */
export function markOf([pictures, colours]: string[][], value: unknown) {
  const isPlace = value !== '' && value !== null && pictures![Number(value)] !== undefined
  const place = isPlace ? Number(value) : pictures!.length - 1
  return { picture: pictures![place]!, colour: colours![place]! }
}

/** The first level is the text "0". The number 0 is none. */
export const levelOf = (vipCode: unknown) => vipCode || undefined
