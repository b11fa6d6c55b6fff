/** So much of an element is in view when its user has come to it, and not only to its edge. */
const PART = 0.5

/** Runs once the element comes into view; returns what stops waiting for it. */
export function whenSeen(element: Element, work: () => void): () => void {
  const watcher = new IntersectionObserver(
    (sights) => {
      if (!sights.some(({ isIntersecting }) => isIntersecting)) return
      watcher.disconnect()
      work()
    },
    { threshold: PART },
  )
  watcher.observe(element)
  return () => watcher.disconnect()
}
