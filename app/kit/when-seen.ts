const SEEN_PART = 0.5
const SEEN_AFTER = 8000

/** Runs the work once the user has half of the element on his screen, or its edge for eight seconds. */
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
      if (isIntersecting && intersectionRatio >= SEEN_PART) look()
      else if (isIntersecting) rest = setTimeout(look, SEEN_AFTER)
    },
    { threshold: [0, SEEN_PART] },
  )
  watcher.observe(element)
  return stop
}
