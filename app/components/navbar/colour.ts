/**
 * The title is grey over the page, and white once the bar has its whole colour. While that comes with scrolling, the
 * title is dark: on a colour that is half there, neither grey nor white letters could be read.
 */
const digits = '654222222F'

export function titleColour(scrollTop: number, scrollMaxHeight: number) {
  if (scrollTop > scrollMaxHeight) return WHITE
  const place = scrollMaxHeight ? Math.round((Math.max(scrollTop, 0) / scrollMaxHeight) * 9) : 0
  return `#${digits[place]!.repeat(6)}`
}

const WHITE = '#FFFFFF'

/** White letters need a dark edge on the bar's colour. */
export const needsEdge = (colour: string) => colour === WHITE
