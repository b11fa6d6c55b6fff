/** The user counts as having seen an element if so much of it is in view … */
const PART = 0.5
/** … or if he sees its edge for so many milliseconds. */
const REST = 8000

/** Runs the work once the user has scrolled to the element and seen it. The returned function stops the waiting. */
export function whenSeen(element: Element, work: () => void): () => void {
  let rest: ReturnType<typeof setTimeout> | undefined
  const stop = () => {
    watcher.disconnect()
    clearTimeout(rest)
  }
  const look = () => {
    stop()
    work()
  }
  const watcher = new IntersectionObserver(
    (sights) => {
      const { isIntersecting, intersectionRatio } = sights.at(-1)!
      clearTimeout(rest)
      if (isIntersecting && intersectionRatio >= PART) look()
      else if (isIntersecting) rest = setTimeout(look, REST)
    },
    { threshold: [0, PART] },
  )
  watcher.observe(element)
  return stop
}
