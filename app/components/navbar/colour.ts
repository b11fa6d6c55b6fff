/** Scrolling colours the bar, and turns the title white. On half of the colour only dark letters can be read. */
const digits = '654222222F'

export function titleColour(scrollTop: number, scrollMaxHeight: number) {
  if (scrollTop > scrollMaxHeight) return WHITE
  const place = scrollMaxHeight ? Math.round((Math.max(scrollTop, 0) / scrollMaxHeight) * 9) : 0
  return `#${digits[place]!.repeat(6)}`
}

const WHITE = '#FFFFFF'

/** White letters need a dark edge on the bar's colour. */
export const needsEdge = (colour: string) => colour === WHITE
