const SEEN_PART = 0.5
const SEEN_AFTER = 8000

/** Loads a chart, for example, once the user sees half of it, or any part for 8 s: half of a tall one may not fit. */
export function whenSeen(element: Element, work: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => {
    watcher.disconnect()
    clearTimeout(timer)
  }
  const begin = () => {
    stop()
    work()
  }
  const watcher = new IntersectionObserver(
    (sights) => {
      const { isIntersecting, intersectionRatio } = sights.at(-1)!
      clearTimeout(timer)
      if (isIntersecting && intersectionRatio >= SEEN_PART) begin()
      else if (isIntersecting) timer = setTimeout(begin, SEEN_AFTER)
    },
    { threshold: [0, SEEN_PART] },
  )
  watcher.observe(element)
  return stop
}
