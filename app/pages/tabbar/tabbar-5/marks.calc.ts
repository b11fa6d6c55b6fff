/** Returns the picture and colour for a sex or level: the first for the value 0, the last for an unknown value. */
export function markOf([pictures, colours]: string[][], value: unknown) {
  const isPlace = value !== '' && value !== null && pictures![Number(value)] !== undefined
  const place = isPlace ? Number(value) : pictures!.length - 1
  return { picture: pictures![place]!, colour: colours![place]! }
}

/** The first level is the text "0". The number 0 means no level. */
export const levelOf = (vipCode: unknown) => vipCode || undefined
