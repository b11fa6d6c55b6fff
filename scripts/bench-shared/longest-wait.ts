import { once } from 'node:events'
import { Worker } from 'node:worker_threads'

interface Repeated {
  port: number
  token?: string
  body: object
  functionName?: string
  /** Milliseconds from one request to the next. */
  every?: number
}

/** The longest time that another user waits for an answer during this work. */
export async function longestWaitOf(workerData: Repeated, work: () => Promise<unknown>): Promise<number> {
  const other = new Worker('./scripts/bench-shared/repeat-request.js', { workerData })
  await once(other, 'online')
  await work()
  other.postMessage('enough')
  const [longest] = (await once(other, 'message')) as [number]
  return longest
}
