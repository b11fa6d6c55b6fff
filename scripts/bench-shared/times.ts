export const ms = (time: number) => `${time.toFixed(0)} ms`

export const median = (times: number[]) => [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)]!

/** Milliseconds that this work takes. */
export async function timeOf(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return performance.now() - start
}

export async function medianTime(count: number, work: () => Promise<unknown>) {
  const times: number[] = []
  while (times.length < count) times.push(await timeOf(work))
  return median(times)
}

/** How often in a second the clients do this work. Each client begins anew as soon as it has finished. */
export async function rate(count: number, clients: number, work: (at: number) => Promise<unknown>) {
  let next = 0
  const client = async () => {
    while (next < count) await work(next++)
  }
  const time = await timeOf(() => Promise.all(Array.from({ length: clients }, client)))
  return (count * 1000) / time
}
