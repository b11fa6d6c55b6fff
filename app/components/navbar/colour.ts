/** The title is grey over the page and turns white as the bar's colour comes with scrolling. */
const digits = '6789ABCDEF'

/** Halfway the title is as light as the colour behind it, and needs an edge to be read. */
export const needsEdge = (scrollTop: number, scrollMaxHeight: number) => scrollTop > scrollMaxHeight * 0.28

export function titleColour(scrollTop: number, scrollMaxHeight: number) {
  if (scrollTop > scrollMaxHeight) return '#ffffff'
  const place = scrollMaxHeight ? Math.round((Math.max(scrollTop, 0) / scrollMaxHeight) * 9) : 0
  return `#${digits[place]!.repeat(6)}`
}
