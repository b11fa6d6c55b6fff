/** So much of an element is in view when its user has come to it … */
const PART = 0.5
/** … and so long he stays where he sees its edge, in milliseconds, when he has seen all else. */
const REST = 8000

/** Runs once somebody looks at the element; returns what stops waiting for it. */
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
