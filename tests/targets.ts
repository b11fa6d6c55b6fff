/** Runs in the page. Names the buttons and fields whose height is too small for a fingertip. */
export function smallTargets(): string[] {
  // a fingertip needs 44 px; 4 of them may lie under a line or a shadow at the edge
  const least = 40
  const offered = 'button, input, textarea, [role=button], [role=tab], [role=checkbox], [role=radio], [role=switch]'
  return [...document.querySelectorAll<HTMLElement>(offered)].flatMap((target) => {
    const { left, top, width, height } = target.getBoundingClientRect()
    // a target or row of 44 px is large enough, even if its lower half lies below the screen
    const row = target.closest('.field-control, label')?.getBoundingClientRect().height ?? 0
    if (
      !width ||
      !height ||
      Math.max(height, row) >= 44 ||
      top < 0 ||
      left < 0 ||
      top + height > innerHeight ||
      left + width > innerWidth
    )
      return []
    const [x, y] = [left + width / 2, top + height / 2]
    // a tap on the row of a field, or on the label of a box, counts as well
    const isHit = (place: number) => {
      const at = document.elementFromPoint(x, place)
      return (
        at !== null && (target.contains(at) || (at.contains(target) && at.matches('label, .van-field, .field-control')))
      )
    }
    if (!isHit(y)) return []
    let [from, to] = [y, y]
    while (to - from < least && isHit(from - 1)) from--
    while (to - from < least && isHit(to + 1)) to++
    const name = target.getAttribute('aria-label') || target.textContent?.trim().slice(0, 10) || target.className
    return to - from < least - 1 ? [`${name} is ${Math.round(to - from + 1)} px high`] : []
  })
}
