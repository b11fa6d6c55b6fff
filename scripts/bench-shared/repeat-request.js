/** A thread that repeats a request until longest-wait.ts stops it, and reports its longest wait. */
import { parentPort, workerData } from 'node:worker_threads'
import { send } from './send.js'

const { port, token, body, functionName = 'ZSGC', every = 50 } = workerData

async function wait() {
  const start = performance.now()
  await send({ port, token }, functionName, body)
  return performance.now() - start
}

const waits = [wait()]
const timer = setInterval(() => waits.push(wait()), every)
parentPort.once('message', async () => {
  clearInterval(timer)
  parentPort.postMessage(Math.max(...(await Promise.all(waits))))
})
