import { once } from 'node:events'
import { Worker } from 'node:worker_threads'

interface Somebody {
  port: number
  token?: string
  /** What he asks for again and again, … */
  question: object
  /** … of this function, … */
  name?: string
  /** … and after how many milliseconds. */
  every?: number
}

/** The longest time for which somebody else waits for his answer, while this work lasts. */
export async function longestWaitOf(workerData: Somebody, work: () => Promise<unknown>): Promise<number> {
  const somebody = new Worker('./scripts/somebody-else.js', { workerData })
  await once(somebody, 'online')
  await work()
  somebody.postMessage('enough')
  const [longest] = (await once(somebody, 'message')) as [number]
  return longest
}
