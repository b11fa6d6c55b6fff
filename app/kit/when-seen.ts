const SEEN_PART = 0.5
const SEEN_AFTER = 8000

/**
 * Does work, such as loading a chart, once the user sees half of the element. Half of a tall element may not fit on the
 * screen, so it is enough if he sees any part of it for 8 seconds.
 */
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
