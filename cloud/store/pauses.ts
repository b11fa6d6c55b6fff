/** Milliseconds of work after which the server looks at what has arrived meanwhile … */
const BREATH = 10
/** … for this part of the time: a request arrives in several steps. */
const SHARE = 0.05

/** To be called in the course of long work. */
export function pauses() {
  let last = performance.now()
  return async () => {
    const worked = performance.now() - last
    if (worked < BREATH) return
    await new Promise((resolve) => setTimeout(resolve, worked * SHARE))
    last = performance.now()
  }
}

/** Whatever each of them takes, others come in between by the clock. */
export async function mapWithPauses<T, Made>(all: T[], make: (one: T) => Made): Promise<Made[]> {
  const [made, pause]: [Made[], () => Promise<void>] = [[], pauses()]
  let last = performance.now()
  for (const one of all) {
    made.push(make(one))
    if (performance.now() - last < BREATH) continue
    await pause()
    last = performance.now()
  }
  return made
}
