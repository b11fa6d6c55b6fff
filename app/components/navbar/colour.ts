/** The title is grey over the page and turns white as the bar's colour comes with scrolling. */
const digits = '6789ABCDEF'

export function titleColour(scrollTop: number, scrollMaxHeight: number) {
  if (scrollTop > scrollMaxHeight) return '#ffffff'
  const place = scrollMaxHeight ? Math.round((Math.max(scrollTop, 0) / scrollMaxHeight) * 9) : 0
  return `#${digits[place]!.repeat(6)}`
}
