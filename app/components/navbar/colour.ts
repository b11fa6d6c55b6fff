/** The bar gets its colour as the user scrolls down. Its title is grey at first, then dark, and white in the end. */
const greys = '654222222F'

export function titleColour(scrollTop: number, scrollMaxHeight: number) {
  if (scrollTop > scrollMaxHeight) return WHITE
  const place = scrollMaxHeight ? Math.round((Math.max(scrollTop, 0) / scrollMaxHeight) * 9) : 0
  return `#${greys[place]!.repeat(6)}`
}

const WHITE = '#FFFFFF'

/** White letters need a dark edge on the bar's colour. */
export const needsEdge = (colour: string) => colour === WHITE
