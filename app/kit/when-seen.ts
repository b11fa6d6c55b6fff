const SEEN_PART = 0.5
const SEEN_AFTER = 8000

/** For parts of a page that load when the user scrolls to them: half on his screen, or the edge for eight seconds. */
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
