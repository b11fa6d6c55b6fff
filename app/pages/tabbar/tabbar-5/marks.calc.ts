/** The picture and the colour of a value that is a place in their lists; what is none gets the last. */
export function markOf([pictures, colours]: string[][], value: unknown) {
  const isPlace = value !== '' && value !== null && pictures![Number(value)] !== undefined
  const place = isPlace ? Number(value) : pictures!.length - 1
  return { picture: pictures![place]!, colour: colours![place]! }
}

/** A number stands for no level: levels are texts. */
export const levelOf = (vipCode: unknown) => vipCode || undefined
