/** Milliseconds after which long work pauses, so that the server can answer other requests. */
const LONGEST = 10
/** A pause lasts this share of the work before it. A shorter one would end before a request has arrived whole. */
const SHARE = 0.05

/** Returns a function that pauses if the work since its last pause has taken long. */
export function pauses() {
  let last = performance.now()
  return async () => {
    const worked = performance.now() - last
    if (worked < LONGEST) return
    await new Promise((resolve) => setTimeout(resolve, worked * SHARE))
    last = performance.now()
  }
}

export async function mapWithPauses<T, Made>(all: T[], make: (one: T) => Made): Promise<Made[]> {
  const [results, pause]: [Made[], () => Promise<void>] = [[], pauses()]
  let last = performance.now()
  for (const one of all) {
    results.push(make(one))
    // awaiting `pause` each time would take longer than the work itself
    if (performance.now() - last < LONGEST) continue
    await pause()
    last = performance.now()
  }
  return results
}
