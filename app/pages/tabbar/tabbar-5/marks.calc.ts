/** A sex or level is stored as the place of its picture and colour in the two lists. An unknown value gets the last. */
export function markOf([pictures, colours]: string[][], value: unknown) {
  const isPlace = value !== '' && value !== null && pictures![Number(value)] !== undefined
  const place = isPlace ? Number(value) : pictures!.length - 1
  return { picture: pictures![place]!, colour: colours![place]! }
}

/** The first level is the text "0". The number 0 means no level. */
export const levelOf = (vipCode: unknown) => vipCode || undefined
